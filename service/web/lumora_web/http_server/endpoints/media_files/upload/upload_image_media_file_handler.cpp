#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/permitted_mime_types.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct UploadImageMediaFileForm {
  std::string uuid_idempotency_token;
  std::optional<std::string> maybe_title;
  std::optional<Visibility> maybe_visibility;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<BatchGenerationToken> maybe_batch_token;
  std::optional<bool> is_intermediate_system_file;
  std::optional<std::string> maybe_generation_provider;

  static constexpr FormSizes largest{.file = 512 << 20, .text = 2048};
};

// Accepts either token, because the uploader may have signed up since, or use an API key now.
bool is_uploader(const mysql_queries::MediaFileCreatorTokens& creator, const Uploader& uploader) {
  const auto& [user, visitor] = creator;
  if (user && user == uploader.user) return true;
  if (visitor || uploader.visitor) return visitor == uploader.visitor;
  return !user && !uploader.user;
}

// Returns nullopt if somebody else began the batch, because they couldn't delete the uploader's files from it.
Result<std::optional<BatchGenerationToken>, MediaFileUploadError> own_batch(const Call& call, const Uploader& uploader,
                                                                            std::optional<BatchGenerationToken> batch) {
  if (!batch) return std::nullopt;
  auto creator = mysql_queries::find_creator_of_batch(call.server.mysql, *batch);
  if (!creator) return upload_server_error("Error looking up the batch's creator", creator.error());
  if (!*creator || is_uploader(**creator, uploader)) return batch;
  log_info("Storing the image without its batch, which somebody else began: {}", debug(*batch));
  return std::nullopt;
}

template <ReadUploader read_uploader>
Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_image(Call& call, Form<UploadImageMediaFileForm> form) {
  if (form->uuid_idempotency_token.empty()) return refuse_upload("Idempotency token is required");
  TRY(check_intermediate_file(form->is_intermediate_system_file, form->maybe_prompt_token));
  auto uploader = TRY(read_uploader(call));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto file = TRY(remove_geotags_from_upload(form.file));
  auto mime_type = TRY(permitted_mime_type(file, IMAGE_MIME_TYPES));

  auto row = upload_row(uploader, form->maybe_visibility, form->maybe_generation_provider);
  row.media_class = MediaFileClass::Image;
  row.media_type = try_from_mime_type(mime_type).value_or(MediaFileType::Image);
  row.is_intermediate_system_file = form->is_intermediate_system_file.value_or(false);
  row.maybe_prompt_token = form->maybe_prompt_token;
  row.maybe_batch_token = TRY(own_batch(call, uploader, form->maybe_batch_token));
  row.maybe_title = form->maybe_title;
  row.maybe_mime_type = mime_type;
  auto origin = origin_of_medium(row);
  return store_upload(call, {.file = file,
                             .prefix = "image_",
                             .extension = extension_of_mime_type(mime_type),
                             .row = std::move(row),
                             .uploaded_from = origin});
}

}  // namespace

http::Response upload_image_media_file_handler(Call& call) { return answer(call, upload_image<read_upload_session>); }
http::Response omni_upload_image_media_file_handler(Call& call) {
  return answer(call, upload_image<read_api_key_uploader>);
}
