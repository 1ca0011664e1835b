#include "service/web/lumora_web/http_server/endpoints/media_files/upload/permitted_mime_types.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

namespace {

struct UploadSnapshotMediaFileForm {
  std::string uuid_idempotency_token;
  std::optional<MediaFileToken> scene_media_token;  // ignored
  std::optional<Visibility> maybe_visibility;

  static constexpr std::string_view file_field = "snapshot";
  static constexpr FormSizes largest{.file = 512 << 20};
};

struct UploadSnapshotMediaFileSuccessResponse {
  bool success = true;
  MediaFileToken snapshot_media_token;
};

Result<UploadSnapshotMediaFileSuccessResponse, MediaFileUploadError> upload_snapshot(
    Call& call, Form<UploadSnapshotMediaFileForm> form) {
  auto uploader = TRY(read_web_upload_session(call));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto file = TRY(remove_geotags_from_upload(form.file));
  auto mime_type = TRY(permitted_mime_type(file, IMAGE_MIME_TYPES));

  auto row = upload_row(uploader, form->maybe_visibility, std::nullopt);
  row.media_class = MediaFileClass::Image;
  row.media_type = try_from_mime_type(mime_type);
  row.is_intermediate_system_file = true;
  row.maybe_title = "Snapshot";
  row.maybe_mime_type = mime_type;
  auto stored = TRY(store_upload(call, {.file = file,
                                        .prefix = "snapshot_",
                                        .extension = extension_of_mime_type(mime_type),
                                        .row = std::move(row),
                                        .uploaded_from = mysql_queries::FileUploadOrigin::Upload}));
  return UploadSnapshotMediaFileSuccessResponse{.snapshot_media_token = std::move(stored.media_file_token)};
}

}  // namespace

http::Response upload_snapshot_media_file_handler(Call& call) { return answer(call, upload_snapshot); }
