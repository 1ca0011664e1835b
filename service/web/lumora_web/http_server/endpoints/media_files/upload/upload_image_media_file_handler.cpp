#include "service/web/lumora_web/http_server/endpoints/media_files/upload/permitted_mime_types.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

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

template <ReadUploader read_uploader>
Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_image(Call& call, Form<UploadImageMediaFileForm> form) {
  if (form->uuid_idempotency_token.empty()) return refuse_upload("Idempotency token is required");
  TRY(check_intermediate_file(form->is_intermediate_system_file, form->maybe_prompt_token));
  auto uploader = TRY(read_uploader(call));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto file = TRY(path_of_upload(form.file));
  auto mime_type = TRY(permitted_mime_type(file, IMAGE_MIME_TYPES));

  auto row = upload_row(uploader, form->maybe_visibility, form->maybe_generation_provider);
  row.media_class = MediaFileClass::Image;
  row.media_type = try_from_mime_type(mime_type).value_or(MediaFileType::Image);
  row.is_intermediate_system_file = form->is_intermediate_system_file.value_or(false);
  row.maybe_prompt_token = form->maybe_prompt_token;
  row.maybe_batch_token = form->maybe_batch_token;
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
