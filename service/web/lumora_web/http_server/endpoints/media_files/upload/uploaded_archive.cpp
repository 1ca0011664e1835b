/*
 * Admits an uploaded archive by its file name, and turns later problems with its content into
 * errors that are also logged.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_archive.h"

#include "lib/log/log.h"

Result<std::filesystem::path, MediaFileUploadError> path_of_archive(http::FormPart& file, std::string when_no_zip) {
  // A missing name counts as empty and is refused. So is a file named just ".zip", which has no
  // extension.
  if (std::filesystem::path(file.file_name.value_or("")).extension() != ".zip")
    return refuse_upload(std::move(when_no_zip));
  return remove_geotags_from_upload(file);
}

std::unexpected<MediaFileUploadError> refuse_archive(std::string_view why) {
  log_warn("Archive can't be used: {}", why);
  return fail(MediaFileUploadError(MediaFileUploadError::ServerErrorVerbose, std::string(why)));
}
