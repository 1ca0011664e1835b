#pragma once
#include "lib/files/archives/zip_archive.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

// Returns the path of the uploaded archive. Its name must end with ".zip", in lower case.
Result<std::filesystem::path, MediaFileUploadError> path_of_archive(http::FormPart& file, std::string when_no_zip);
std::unexpected<MediaFileUploadError> refuse_archive(std::string_view why);
