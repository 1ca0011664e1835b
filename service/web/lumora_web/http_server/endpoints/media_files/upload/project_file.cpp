/*
 * Saves a document of an editor, either as a new media file or as the new contents of an existing
 * one. Both ways prepare the file in project_to_store; store_project then leaves the rest to
 * store_upload, while replace_project stores the object itself and updates the row of the token.
 * Callers of replace_project must have checked that the uploader may change the file, because
 * nothing here compares the uploader with its owner.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/project_file.h"

#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::InsertMediaFileGenericArgs;

// Writes the values of the kind over those in the given row, so a caller can't change them through
// the row.
static Result<MediaFileToStore, MediaFileUploadError> project_to_store(const ProjectUploadSettings& kind,
                                                                       http::FormPart& file,
                                                                       InsertMediaFileGenericArgs row) {
  row.media_class = MediaFileClass::Project;
  row.media_type = kind.media_type;
  row.maybe_project_type = kind.project_type;
  row.maybe_mime_type = "application/json";
  auto path = TRY(remove_geotags_from_upload(file));
  return MediaFileToStore{.file = std::move(path),
                          .prefix = std::string(kind.prefix),
                          .extension = std::string(kind.extension),
                          .row = std::move(row),
                          .uploaded_from = mysql_queries::FileUploadOrigin::Upload};
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> store_project(const Call& call,
                                                                       const ProjectUploadSettings& kind,
                                                                       http::FormPart& file,
                                                                       InsertMediaFileGenericArgs row) {
  return store_upload(call, TRY(project_to_store(kind, file, std::move(row))));
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> replace_project(const Call& call,
                                                                         const ProjectUploadSettings& kind,
                                                                         http::FormPart& file, const Uploader& uploader,
                                                                         const MediaFileToken& token,
                                                                         KeepsMediaType keeps_media_type) {
  if (file.size == 0) return refuse_upload("missing file contents");  // the user would lose the document
  // The object is stored before the row is updated, so if storing fails the row still has its
  // previous path. The empty row is enough here, because title, visibility and creator aren't part
  // of the update.
  auto object = store_object(call.server.public_bucket, TRY(project_to_store(kind, file, {})));
  if (!object) return upload_server_error("Upload project bytes to bucket error", object.error().cause);
  bool keeps = keeps_media_type == KeepsMediaType::Yes;
  // saved_at is the time when the request began, not when its upload finished. This lets a slow
  // save that began first lose against a newer one that arrived before it.
  auto updated = mysql_queries::updated_media_file_stored_cloud_contents(
      call.server.mysql, token,
      {.media_class = object->row.media_class,
       .maybe_project_type = object->row.maybe_project_type,
       .path = std::move(object->path),
       .maybe_mime_type = object->row.maybe_mime_type,
       .file_size_bytes = object->row.file_size_bytes,
       .maybe_measured_millis = object->row.maybe_measured_millis,
       .checksum_sha2 = object->row.checksum_sha2.value_or(""),
       .creator_ip_address = uploader.ip_address,
       .saved_at = call.request.began,
       .maybe_media_type = keeps ? std::nullopt : object->row.media_type});
  if (!updated) return upload_server_error("Project media file update error", updated.error());
  // The token is the caller's own, so references to the document stay valid after a save.
  return UploadMediaSuccessResponse{.media_file_token = token};
}
