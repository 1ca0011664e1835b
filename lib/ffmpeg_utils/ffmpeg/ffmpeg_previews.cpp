#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_previews.h"

#include "lib/ffmpeg_utils/ffmpeg/webp_ffmpeg_binary.h"
#include "lib/ffmpeg_utils/file_argument.h"
#include "lib/log/log.h"
#include "lib/process/process.h"
#include "lib/text/utf8.h"

namespace ffmpeg_utils {

namespace fs = std::filesystem;
using Options = std::vector<std::string_view>;

static constexpr std::chrono::seconds timeout(60);
static constexpr size_t shown_of_error_output = 16384;

static Result<void> run_thumbnail_ffmpeg(std::string program, const Options& input_options, const fs::path& input,
                                         const Options& output_options, const fs::path& output) {
  process::Command command{
      .arguments = {std::move(program)}, .timeout = timeout, .largest_output = shown_of_error_output};
  auto add = [&](const Options& more) { command.arguments.insert(command.arguments.end(), more.begin(), more.end()); };
  add({"-nostdin", "-y", "-loglevel", "error", "-nostats", "-threads", "1"});
  add(input_options);
  add({"-i", file_argument(input), "-threads", "1"});
  add(output_options);
  add({file_argument(output)});

  auto ended = TRY(process::run(command));
  if (ended.is_success()) return {};
  auto outcome = ended.timed_out ? fmt::format("thumbnail FFmpeg exceeded timeout of {} seconds", timeout.count())
                                 : ended.status();
  log_error("Thumbnail FFmpeg failed: {}; stderr: {}", outcome, to_valid_utf8(ended.error_output));
  return fail(ended.timed_out ? outcome : "thumbnail FFmpeg failed: " + outcome);
}

Result<void> ffmpeg_video_first_frame_to_jpg_thumbnail(const fs::path& video, const fs::path& jpg) {
  log_info("Calling ffmpeg (jpg thumbnail)...");
  return run_thumbnail_ffmpeg("ffmpeg", {"-filter_threads", "1", "-sseof", "-1"}, video,
                              {"-vf", "scale=320:320:force_original_aspect_ratio=decrease", "-vframes", "1"}, jpg);
}

static const Options first_seconds = {"-filter_complex_threads", "1", "-ss", "0", "-to", "5"};
static constexpr std::string_view small_and_slow = "fps=10,scale=360:360:force_original_aspect_ratio=decrease";

Result<void> ffmpeg_video_gif_preview(const fs::path& video, const fs::path& gif) {
  log_info("Calling ffmpeg (gif preview)...");
  auto filter = fmt::format("{}[s]; [s]split[a][b]; [a]palettegen[palette]; [b][palette]paletteuse", small_and_slow);
  return run_thumbnail_ffmpeg("ffmpeg", first_seconds, video, {"-filter_complex", filter, "-frames:v", "50"}, gif);
}

Result<void> ffmpeg_video_webp_preview(const fs::path& video, const fs::path& webp) {
  auto program = TRY(resolve_webp_ffmpeg());
  log_info("Calling ffmpeg (webp preview)...");
  return run_thumbnail_ffmpeg(std::move(program), first_seconds, video,
                              {"-filter_complex", small_and_slow, "-frames:v", "50", "-an", "-c:v", "libwebp_anim",
                               "-lossless", "0", "-quality", "60", "-loop", "0"},
                              webp);
}

}  // namespace ffmpeg_utils
