#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_trim_and_resample.h"

#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"

namespace ffmpeg_utils {

std::string format_clock_text(std::chrono::milliseconds time) {
  auto seconds = time.count() / 1000, millis = time.count() % 1000;
  auto text = fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return millis ? fmt::format("{}.{:03}", text, millis) : text;
}

static Result<Workload> measure_work(const FfmpegTrimAndResampleArgs& arguments) {
  using Seconds = std::chrono::duration<double>;
  auto video = TRY(ffprobe_get_extent(arguments.input_path));
  double end = arguments.end ? std::min(video.seconds, Seconds(*arguments.end).count()) : video.seconds;
  double start = arguments.start ? Seconds(*arguments.start).count() : 0;
  double rate = arguments.frame_rate ? static_cast<double>(*arguments.frame_rate) : video.frames_per_second;
  auto size = TRY(filesys::file_size(arguments.input_path));
  return Workload{.frames = std::max(end - start, 0.0) * rate, .pixels = video.pixels, .input_size = size};
}

Result<void> ffmpeg_trim_and_resample(const FfmpegTrimAndResampleArgs& arguments) {
  auto work = TRY(measure_work(arguments));
  std::vector<std::string> options;
  auto add = [&](std::string option, std::string value) {
    options.push_back(std::move(option));
    options.push_back(std::move(value));
  };
  if (arguments.start) add("-ss", format_clock_text(*arguments.start));
  if (arguments.end) add("-to", format_clock_text(*arguments.end));
  if (arguments.frame_rate) add("-r", std::to_string(*arguments.frame_rate));

  log_info("Calling ffmpeg...");
  return run_ffmpeg({arguments.input_path, video_containers}, std::move(options), arguments.output_path, work);
}

}  // namespace ffmpeg_utils
