#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_previews.h"

#include "lib/decoders/decoders.h"
#include "lib/ffmpeg_utils/ffmpeg/webp_ffmpeg_binary.h"
#include "lib/ffmpeg_utils/input.h"
#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"
#include "lib/text/utf8.h"

namespace ffmpeg_utils {

namespace fs = std::filesystem;
using Options = std::vector<std::string>;

using std::chrono::seconds;

static constexpr size_t shown_of_error_output = 16384;

// The timeout only has to end programs that hang. It is much longer than the CPU time, because other work may keep the
// cores busy.
static seconds timeout_of(const Work& work) { return seconds(work.may_take_long ? 300 : 60); }

static decoders::Bounds bounds_of(const fs::path& video, const Work& work) {
  constexpr size_t usual_memory = size_t{1} << 30;    // enough for 4K
  constexpr size_t largest_memory = size_t{3} << 30;  // enough for the frames that an 8K decoder keeps
  if (work.may_take_long) return {largest_memory, seconds(120)};
  // Larger videos usually take longer, but even a small one can have thousands of frames.
  constexpr uint64_t bytes_worth_a_second = 8 << 20;
  seconds by_size(5 + filesys::file_size(video).value_or(0) / bytes_worth_a_second);
  return {usual_memory, std::min(by_size, seconds(10))};
}

static Result<void> run_thumbnail_ffmpeg(std::string program, Options input_options, const fs::path& input,
                                         Options output_options, const fs::path& output, Work& work) {
  input_options.insert(input_options.begin(), {"-nostdin", "-y", "-loglevel", "error", "-nostats", "-threads", "1"});
  output_options.insert(output_options.begin(), {"-threads", "1"});
  output_options.push_back(file_argument(output));
  auto command =
      command_reading(std::move(program), {input, video_containers, std::move(input_options)}, output_options);
  command.timeout = timeout_of(work);
  command.largest_output = shown_of_error_output;

  auto ended = TRY(decoders::run(decoders::Kind::Encoding, std::move(command), bounds_of(input, work)));
  work.takes_long = ended.timed_out || ended.by_signal;
  if (ended.is_success()) return {};
  auto outcome = ended.timed_out
                     ? fmt::format("thumbnail FFmpeg exceeded timeout of {} seconds", timeout_of(work).count())
                     : ended.status();
  log_error("Thumbnail FFmpeg failed: {}; stderr: {}", outcome, to_valid_utf8(ended.error_output));
  return fail(ended.timed_out ? outcome : "thumbnail FFmpeg failed: " + outcome);
}

// ffmpeg also succeeds if it has found no frame.
static Result<void> check_written(const fs::path& preview) {
  if (filesys::file_size(preview).value_or(0) == 0) return fail("thumbnail FFmpeg found no frame");
  return {};
}

Result<void> ffmpeg_video_first_frame_to_jpg_thumbnail(const fs::path& video, const fs::path& jpg, Work& work) {
  log_info("Calling ffmpeg (jpg thumbnail)...");
  constexpr auto small = "scale=320:320:force_original_aspect_ratio=decrease:out_range=full";
  // A JPEG has the full range of colours. Without "-strict", ffmpeg 7 fails if there is no frame, because it then
  // assumes the smaller range of videos.
  const Options one_frame = {"-vf", small, "-strict", "unofficial", "-vframes", "1"};
  // This decodes all frames since the last key frame, which may take long.
  auto last_second =
      run_thumbnail_ffmpeg("ffmpeg", {"-filter_threads", "1", "-sseof", "-1"}, video, one_frame, jpg, work);
  if (!last_second && !(work.takes_long && work.may_take_long)) return last_second;
  if (last_second && check_written(jpg)) return {};
  TRY(run_thumbnail_ffmpeg("ffmpeg", {"-filter_threads", "1"}, video, one_frame, jpg, work));
  return check_written(jpg);
}

static const Options first_seconds = {"-filter_complex_threads", "1", "-ss", "0", "-to", "5"};
// Without "pass", a video of a few hundredths of a second would yield no frame.
// Without "trim", a frame that lasts for hours would be repeated for all that time, in memory, before "-frames:v"
// applies.
static constexpr const char* small_and_slow =
    "fps=10:eof_action=pass,trim=end_frame=50,scale=360:360:force_original_aspect_ratio=decrease";

Result<void> ffmpeg_video_gif_preview(const fs::path& video, const fs::path& gif, Work& work) {
  log_info("Calling ffmpeg (gif preview)...");
  auto filter = fmt::format("{}[s]; [s]split[a][b]; [a]palettegen[palette]; [b][palette]paletteuse", small_and_slow);
  TRY(run_thumbnail_ffmpeg("ffmpeg", first_seconds, video, {"-filter_complex", filter, "-frames:v", "50"}, gif, work));
  return check_written(gif);
}

Result<void> ffmpeg_video_webp_preview(const fs::path& video, const fs::path& webp, Work& work) {
  auto program = TRY(resolve_webp_ffmpeg());
  log_info("Calling ffmpeg (webp preview)...");
  TRY(run_thumbnail_ffmpeg(std::move(program), first_seconds, video,
                           {"-filter_complex", small_and_slow, "-frames:v", "50", "-an", "-c:v", "libwebp_anim",
                            "-lossless", "0", "-quality", "60", "-loop", "0"},
                           webp, work));
  return check_written(webp);
}

}  // namespace ffmpeg_utils
