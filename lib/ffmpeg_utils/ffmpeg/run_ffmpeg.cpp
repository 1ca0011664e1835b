#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"

#include "lib/log/log.h"
#include "lib/pool/turns.h"
#include "lib/reflect/words.h"

namespace ffmpeg_utils {

static constexpr std::chrono::minutes encoding_timeout(10);
static constexpr size_t most_encodings = 3;  // each takes all cores, and gigabytes for large frames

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
  static Turns encodings(most_encodings);
  options.push_back(file_argument(output));
  auto command = command_reading("ffmpeg", input, options);
  command.timeout = encoding_timeout;
  auto turn = encodings.wait_for_turn();
  auto ended = TRY(process::run(command));
  if (ended.is_success()) return {};
  log_error("bad exit status: {}", ended.status());
  pass_on(stdout, ended.output);
  pass_on(stderr, ended.error_output);
  return fail("ffmpeg failed: " + quoted_text(ended.status()));
}

}  // namespace ffmpeg_utils
