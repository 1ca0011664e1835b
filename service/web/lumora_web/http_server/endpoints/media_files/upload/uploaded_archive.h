#pragma once
#include "lib/files/archives/zip_archive.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

// The file has to be called something.zip, in these letters.
Result<std::filesystem::path, MediaFileUploadError> path_of_archive(http::FormPart& file, std::string when_no_zip);
std::unexpected<MediaFileUploadError> refuse_archive(std::string_view why);
