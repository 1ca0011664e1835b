#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_trim_and_resample.h"
#include "lib/random/random.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/permitted_mime_types.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct UploadNewVideoMediaFileForm {
  std::string uuid_idempotency_token;
  std::optional<std::string> maybe_title;
  std::optional<Visibility> maybe_visibility;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<MediaFileToken> maybe_scene_source_media_file_token;
  std::optional<bool> is_intermediate_system_file;
  std::optional<uint64_t> maybe_trim_start_millis, maybe_trim_end_millis;
  std::optional<uint8_t> maybe_resample_fps;
  std::optional<std::string> maybe_generation_provider;

  static constexpr FormSizes largest{.file = 512 << 20, .text = 2048};
};

Result<void, MediaFileUploadError> validate_form(const UploadNewVideoMediaFileForm& form) {
  if (form.maybe_resample_fps > 24) return refuse_upload("Resample FPS must be 24 or lower");
  if (form.maybe_resample_fps == 0) return refuse_upload("Resample FPS must be greater than 0");
  const auto &start = form.maybe_trim_start_millis, &end = form.maybe_trim_end_millis;
  if (start && end && *start >= *end) return refuse_upload("Trim start must be less than trim end");
  if (end == 0) return refuse_upload("Trim end must be greater than 0");
  return check_intermediate_file(form.is_intermediate_system_file, form.maybe_prompt_token);
}

bool is_to_be_processed(const UploadNewVideoMediaFileForm& form) {
  return form.maybe_trim_start_millis || form.maybe_trim_end_millis || form.maybe_resample_fps;
}

Result<void, MediaFileUploadError> trim_and_resample(const UploadNewVideoMediaFileForm& form,
                                                     const std::filesystem::path& input,
                                                     const std::filesystem::path& output) {
  auto time = [](std::optional<uint64_t> millis, uint64_t latest) {
    return millis.transform([&](uint64_t wanted) { return std::chrono::milliseconds(std::min(wanted, latest)); });
  };
  constexpr uint64_t latest = 9999ull * 3600 * 1000;  // ffmpeg reads at most four digits of hours
  // The start stays before the end, even if both are later than that.
  auto made = ffmpeg_utils::ffmpeg_trim_and_resample({.start = time(form.maybe_trim_start_millis, latest - 1),
                                                      .end = time(form.maybe_trim_end_millis, latest),
                                                      .input_path = input,
                                                      .output_path = output,
                                                      .frame_rate = form.maybe_resample_fps});
  if (!made && made.error().is_output_empty)
    return refuse_upload("The resulting video would have no pictures or sound");
  if (!made) return upload_server_error("Problem resampling video", made.error().reason);
  return {};
}

template <ReadUploader read_uploader>
Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_new_video(Call& call,
                                                                          Form<UploadNewVideoMediaFileForm> form) {
  TRY(validate_form(*form));
  auto uploader = TRY(read_uploader(call));
  TRY(rate_limit_upload(call, uploader));
  bool makes_film = is_to_be_processed(*form);
  TRY(makes_film ? validate_unused_idempotency_token(call, form->uuid_idempotency_token)
                 : validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto file = TRY(remove_geotags_from_upload(form.file));
  auto mime_type = TRY(permitted_mime_type(file, VIDEO_MIME_TYPES));
  if (mime_type == "video/quicktime" && !uploader.features.can_use_quicktime())
    return fail(MediaFileUploadError(MediaFileUploadError::NotAuthorizedVerbose,
                                     "QuickTime uploads are not enabled for this account"));

  auto folder = call.server.temp_dirs.new_tempdir("ffmpeg");
  if (!folder) return upload_server_error("Problem creating temp dir", folder.error());
  std::optional<CompanionFile> original;
  if (makes_film) {
    // The name is secret, because users cut away what others should not see.
    auto suffix = "_original" + crockford_entropy_lower(32) + extension_of_mime_type(mime_type);
    original = {file, std::move(suffix), mime_type};
    file = folder->path() / "output.mp4";
    TRY(trim_and_resample(*form, original->file, file));
    TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
    mime_type = "video/mp4";
  }

  auto row = upload_row(uploader, form->maybe_visibility, form->maybe_generation_provider);
  row.media_class = MediaFileClass::Video;
  row.media_type = try_from_mime_type(mime_type).value_or(MediaFileType::Video);
  row.is_intermediate_system_file =
      form->maybe_scene_source_media_file_token || form->is_intermediate_system_file.value_or(false);
  row.maybe_prompt_token = form->maybe_prompt_token;
  row.maybe_scene_source_media_file_token = form->maybe_scene_source_media_file_token;
  row.maybe_title = trim_or_empty(form->maybe_title);
  row.maybe_mime_type = mime_type;
  auto origin = origin_of_medium(row);
  return store_upload(call, {.file = file,
                             .prefix = "video_",
                             .extension = extension_of_mime_type(mime_type),
                             .measures = Measures::Video,
                             .with_thumbnails = true,
                             .row = std::move(row),
                             .uploaded_from = origin,
                             .companion = std::move(original)});
}

}  // namespace

http::Response upload_new_video_media_file_handler(Call& call) {
  return answer(call, upload_new_video<read_upload_session>);
}
http::Response omni_upload_video_media_file_handler(Call& call) {
  return answer(call, upload_new_video<read_api_key_uploader>);
}
