#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"

#include "lib/log/log.h"
#include "lib/process/process.h"
#include "lib/reflect/words.h"

namespace ffmpeg_utils {

static constexpr std::chrono::minutes encoding_timeout(10);

static void pass_on(FILE* stream, const std::string& output) {
  fwrite(output.data(), 1, output.size(), stream);
  fflush(stream);
}

Result<void> run_ffmpeg(std::vector<std::string> arguments) {
  arguments.insert(arguments.begin(), "ffmpeg");
  auto ended = TRY(process::run({.arguments = std::move(arguments), .timeout = encoding_timeout}));
  if (ended.is_success()) return {};
  log_error("bad exit status: {}", ended.status());
  pass_on(stdout, ended.output);
  pass_on(stderr, ended.error_output);
  return fail("ffmpeg failed: " + quoted_text(ended.status()));
}

}  // namespace ffmpeg_utils
