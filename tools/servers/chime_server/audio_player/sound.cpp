#include "tools/servers/chime_server/audio_player/sound.h"

#include "lib/ffmpeg_utils/file_argument.h"
#include "lib/process/process.h"
#include "lib/text/text.h"

static constexpr size_t most_seconds = 300;

Result<Sound> decode_sound(const std::filesystem::path& file) {
  auto decoded = TRY(process::run({
      .arguments = {"ffmpeg", "-v", "error", "-i", ffmpeg_utils::file_argument(file), "-t",
                    std::to_string(most_seconds), "-ar", std::to_string(sample_rate), "-ac", std::to_string(channels),
                    "-f", "s16le", "-"},
      .timeout = std::chrono::seconds(30),
      .largest_output = (most_seconds + 1) * sample_rate * channels * sizeof(int16_t),
  }));
  if (!decoded.is_success()) return fail(fmt::format("ffmpeg, {}: {}", decoded.status(), trim(decoded.error_output)));
  std::vector<int16_t> samples(decoded.output.size() / sizeof(int16_t));
  decoded.output.copy(reinterpret_cast<char*>(samples.data()), samples.size() * sizeof(int16_t));
  return std::make_shared<const std::vector<int16_t>>(std::move(samples));
}
