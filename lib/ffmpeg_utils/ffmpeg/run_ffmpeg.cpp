#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"

#include "lib/decoders/decoders.h"
#include "lib/log/log.h"
#include "lib/reflect/words.h"

namespace ffmpeg_utils {

static constexpr std::chrono::minutes encoding_timeout(10);
static constexpr decoders::Bounds bounds{size_t{3} << 30, std::chrono::hours(1)};

// Indented: ffmpeg repeats texts from the file, and none of them may pass for a record of the log.
static void pass_on(FILE* stream, const std::string& output) {
  std::string indented;
  for (char c : output) {
    if (indented.empty() || std::string_view("\n\r\v\f").contains(indented.back())) indented += "  ";
    indented += c;
  }
  fwrite(indented.data(), 1, indented.size(), stream);
  fflush(stream);
}

Result<void> run_ffmpeg(const Input& input, std::vector<std::string> options, const std::filesystem::path& output) {
  options.push_back(file_argument(output));
  auto command = command_reading("ffmpeg", input, options);
  command.timeout = encoding_timeout;
  auto ended = TRY(decoders::run(decoders::Kind::Encoding, std::move(command), bounds));
  if (ended.is_success()) return {};
  log_error("bad exit status: {}", ended.status());
  pass_on(stdout, ended.output);
  pass_on(stderr, ended.error_output);
  return fail("ffmpeg failed: " + quoted_text(ended.status()));
}

}  // namespace ffmpeg_utils
