#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_trim_and_resample.h"

#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"
#include "lib/ffmpeg_utils/file_argument.h"
#include "lib/log/log.h"

namespace ffmpeg_utils {

std::string format_clock_text(std::chrono::milliseconds time) {
  auto seconds = time.count() / 1000, millis = time.count() % 1000;
  auto text = fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return millis ? fmt::format("{}.{:03}", text, millis) : text;
}

Result<void> ffmpeg_trim_and_resample(const FfmpegTrimAndResampleArgs& arguments) {
  std::vector<std::string> options = {"-i", file_argument(arguments.input_path)};
  auto add = [&](std::string option, std::string value) {
    options.push_back(std::move(option));
    options.push_back(std::move(value));
  };
  if (arguments.start) add("-ss", format_clock_text(*arguments.start));
  if (arguments.end) add("-to", format_clock_text(*arguments.end));
  if (arguments.frame_rate) add("-r", std::to_string(*arguments.frame_rate));
  options.push_back(file_argument(arguments.output_path));

  log_info("Calling ffmpeg...");
  return run_ffmpeg(std::move(options));
}

}  // namespace ffmpeg_utils
