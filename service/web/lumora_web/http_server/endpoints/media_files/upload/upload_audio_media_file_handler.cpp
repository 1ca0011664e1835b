/*
 * Stores uploaded sound for two endpoints, one for sessions and one for API keys. They differ in
 * how they identify the uploader and in the form they accept, and then share store_audio, which
 * checks the file, fills in its row and passes both to store_upload. Each TRY ends the upload with
 * the error of its step, so nothing reaches store_upload unless all earlier steps succeeded.
 */
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/permitted_mime_types.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

namespace {

struct UploadAudioMediaFileForm {
  std::string uuid_idempotency_token;
  std::optional<std::string> maybe_title;
  std::optional<Visibility> maybe_visibility;
  std::optional<std::string> maybe_generation_provider;
};

struct OmniUploadAudioMediaFileForm {
  reflect::Flattened<UploadAudioMediaFileForm> fields;

  // 512 << 20 is 536,870,912 bytes, or 512 MiB.
  static constexpr FormSizes largest{.file = 512 << 20, .text = 2048};
};

using Stored = Result<UploadMediaSuccessResponse, MediaFileUploadError>;

Stored store_audio(const Call& call, const Uploader& uploader, const UploadAudioMediaFileForm& form,
                   http::FormPart& part) {
  TRY(rate_limit_upload(call, uploader));
  // The token is spent before the file is examined, so a client whose file is refused needs a new
  // token to try again.
  TRY(validate_and_spend_idempotency_token(call, form.uuid_idempotency_token));
  auto file = TRY(remove_geotags_from_upload(part));
  auto mime_type = TRY(permitted_mime_type(file, AUDIO_MIME_TYPES));

  auto row = upload_row(uploader, form.maybe_visibility, form.maybe_generation_provider);
  row.media_class = MediaFileClass::Audio;  // also for videos, which are uploaded for their sound
  // Falls back to the general audio type if the MIME type has no media type of its own.
  row.media_type = try_from_mime_type(mime_type).value_or(MediaFileType::Audio);
  row.maybe_duration_millis = TRY(audio_duration_millis(file, mime_type));
  row.maybe_title = trim_or_empty(form.maybe_title);
  row.maybe_mime_type = mime_type;
  // Has to be determined before the call below, whose initializers run in order and move the row
  // away before they reach uploaded_from.
  auto origin = origin_of_medium(row);
  return store_upload(call, {.file = file,
                             .prefix = "aud_",
                             .extension = extension_of_mime_type(mime_type),
                             .row = std::move(row),
                             .uploaded_from = origin});
}

Stored upload_audio(Call& call, Form<UploadAudioMediaFileForm> form) {
  return store_audio(call, TRY(read_upload_session(call)), *form, form.file);
}

Stored omni_upload_audio(Call& call, Form<OmniUploadAudioMediaFileForm> form) {
  return store_audio(call, TRY(read_api_key_uploader(call)), form->fields, form.file);
}

}  // namespace

http::Response upload_audio_media_file_handler(Call& call) { return answer(call, upload_audio); }
http::Response omni_upload_audio_media_file_handler(Call& call) { return answer(call, omni_upload_audio); }
