// Makes a video from the frames that the studio has rendered, which arrive in a zip archive.
#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_frames_to_mp4.h"
#include "lib/log/log.h"
#include "lib/runtime/fair_semaphore.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_archive.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct UploadStudioShotFileForm {
  std::string uuid_idempotency_token;
  std::optional<uint8_t> maybe_frame_rate_fps;
  std::optional<MediaFileToken> maybe_scene_source_media_file_token;
  std::optional<std::string> maybe_title;
  std::optional<Visibility> maybe_visibility;

  static constexpr FormSizes largest{.file = 512 << 20, .text = 2048};
};

// Returns the file name of each entry, without its folder in the archive. Entries that aren't frames get an empty name.
Result<std::vector<std::string>, ZipError> list_frames(const std::filesystem::path& archive) {
  constexpr size_t most_entries = 8000;
  std::vector<std::string> frames;
  for (const auto& entry : TRY(list_zip_archive(archive, most_entries))) {
    auto name = std::filesystem::path(entry.name).filename().string(), lower = to_lower(name);
    frames.push_back(lower.ends_with(".png") || lower.ends_with(".jpg") ? name : "");
  }
  return frames;
}

// Unpacked frames may take hundreds of times the space of their archive. So only a few uploads at a time unpack theirs,
// and delete them as soon as the video is finished. Short videos don't wait for long ones.
Result<void, MediaFileUploadError> make_film(const std::filesystem::path& archive, uint8_t frame_rate,
                                             const std::filesystem::path& film) {
  auto frames = list_frames(archive);
  if (!frames) return refuse_archive(to_str(frames.error()));
  constexpr size_t most_of_short = 250;
  static runtime::FairSemaphore for_short({.shared = 2}), for_long({.shared = 2});
  auto permit = (frames->size() <= most_of_short ? for_short : for_long).acquire();
  if (!permit) return upload_server_error("Could not start making the video", permit.error());
  auto folder = ScopedTempDirCreator(film.parent_path()).new_tempdir("frames");
  if (!folder) return upload_server_error("Problem creating temp dir", folder.error());
  auto unpacked = unpack_zip_archive(archive, [&](size_t number) {
    const auto& name = (*frames)[number];
    return name.empty() ? std::nullopt : std::optional(folder->path() / name);
  });
  if (!unpacked) return refuse_archive(to_str(unpacked.error()));
  auto first = std::ranges::find_if(*frames, [](const auto& name) { return !name.empty(); });
  auto extension = first != frames->end() && first->ends_with(".png") ? ".png" : ".jpg";
  auto made = ffmpeg_utils::ffmpeg_frames_to_mp4(folder->path(), extension, frame_rate, film);
  if (!made) return upload_server_error("FFMPEG error", made.error());
  return {};
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_studio_shot(Call& call,
                                                                            Form<UploadStudioShotFileForm> form) {
  auto uploader = TRY(uploader_if_admitted(call, require_user_session_extended(call)));
  TRY(validate_unused_idempotency_token(call, form->uuid_idempotency_token));
  auto archive = TRY(path_of_archive(form.file, "unsupported file extension. Must be zip."));
  auto folder = call.server.temp_dirs.new_tempdir("studio_shot");
  if (!folder) return upload_server_error("Problem creating temp dir", folder.error());
  auto film = folder->path() / "output.mp4";
  TRY(make_film(archive, form->maybe_frame_rate_fps.value_or(12), film));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));

  auto row = upload_row(uploader, form->maybe_visibility.value_or(Visibility::Public), std::nullopt);
  row.media_class = MediaFileClass::Video;
  row.media_type = MediaFileType::Mp4;
  row.maybe_mime_type = "video/mp4";
  row.is_user_upload = true;
  row.is_intermediate_system_file = true;
  row.origin_category = MediaFileOriginCategory::Studio;
  row.origin_product_category = MediaFileOriginProductCategory::Studio;
  row.maybe_title = trim_or_empty(form->maybe_title);
  row.maybe_scene_source_media_file_token = form->maybe_scene_source_media_file_token;
  std::optional<CompanionFile> for_analysis;
  if (has_debug_header(call.request)) {
    log_warn("Debug header detected. Uploading original zip file for analysis.");
    for_analysis = {archive, ".zip", "application/zip"};
  }
  return store_upload(call, {.file = film,
                             .prefix = "upload_",
                             .extension = ".mp4",
                             .measures = Measures::Video,
                             .row = std::move(row),
                             .numbered_as = IdCategory::StudioRender,
                             .companion = std::move(for_analysis)});
}

}  // namespace

http::Response upload_studio_shot_media_file_handler(Call& call) { return answer(call, upload_studio_shot); }
