/*
 * Lets ffmpeg convert a file to raw samples of the common rate and channels, so that the mixer can
 * add sounds without converting them.
 */
#include "tools/servers/chime_server/audio_player/sound.h"

#include "lib/ffmpeg_utils/input.h"
#include "lib/text/text.h"

static constexpr size_t most_seconds = 300;

Result<Sound> decode_sound(const std::filesystem::path& file) {
  auto formats = fmt::format("{},aiff,au,caf,w64,asf,avi,amr,ac3,eac3,ape,wv", ffmpeg_utils::audio_containers);
  auto command = ffmpeg_utils::command_reading("ffmpeg", {file, formats, {"-v", "error"}},
                                               {"-t", std::to_string(most_seconds), "-ar", std::to_string(sample_rate),
                                                "-ac", std::to_string(channels), "-f", "s16le", "-"});
  command.timeout = std::chrono::seconds(30);
  // Leaves a second of room above the limit: 301 * 48000 * 2 * 2 = 57,792,000 bytes.
  command.largest_output = (most_seconds + 1) * sample_rate * channels * sizeof(int16_t);
  auto decoded = TRY(process::run(command));
  if (!decoded.is_success()) return fail(fmt::format("ffmpeg, {}: {}", decoded.status(), trim(decoded.error_output)));
  // The division drops an odd last byte, and the copy is limited to what fits in the vector.
  std::vector<int16_t> samples(decoded.output.size() / sizeof(int16_t));
  decoded.output.copy(reinterpret_cast<char*>(samples.data()), samples.size() * sizeof(int16_t));
  return std::make_shared<const std::vector<int16_t>>(std::move(samples));
}
