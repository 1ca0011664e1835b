#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_trim_and_resample.h"

#include "lib/ffmpeg_utils/file_argument.h"
#include "lib/log/log.h"
#include "lib/process/process.h"
#include "lib/reflect/words.h"

namespace ffmpeg_utils {

static constexpr std::chrono::minutes encoding_timeout(10);

std::string format_clock_text(std::chrono::milliseconds time) {
  auto seconds = time.count() / 1000, millis = time.count() % 1000;
  auto text = fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return millis ? fmt::format("{}.{:03}", text, millis) : text;
}

static void pass_on(FILE* stream, const std::string& output) {
  fwrite(output.data(), 1, output.size(), stream);
  fflush(stream);
}

Result<void> ffmpeg_trim_and_resample(const FfmpegTrimAndResampleArgs& arguments) {
  process::Command command{.arguments = {"ffmpeg", "-i", file_argument(arguments.input_path)},
                           .timeout = encoding_timeout};
  auto add = [&](std::string option, std::string value) {
    command.arguments.push_back(std::move(option));
    command.arguments.push_back(std::move(value));
  };
  if (arguments.start) add("-ss", format_clock_text(*arguments.start));
  if (arguments.end) add("-to", format_clock_text(*arguments.end));
  if (arguments.frame_rate) add("-r", std::to_string(*arguments.frame_rate));
  command.arguments.push_back(file_argument(arguments.output_path));

  log_info("Calling ffmpeg...");
  auto ended = TRY(process::run(command));
  if (ended.is_success()) return {};
  log_error("bad exit status: {}", ended.status());
  pass_on(stdout, ended.output);
  pass_on(stderr, ended.error_output);
  return fail("ffmpeg failed: " + quoted_text(ended.status()));
}

}  // namespace ffmpeg_utils
