#include "lib/files/media/decode_basic_audio_info.h"

#include <charconv>

#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/files/temporary_file.h"
#include "lib/json/json.h"

using ffmpeg_utils::audio_containers, ffmpeg_utils::ProbeDocument, ffmpeg_utils::ProbeStream;

// ffprobe prints this if the header contains no duration.
static constexpr std::string_view guess_warning = "Estimating duration from bitrate";

static std::optional<uint64_t> leading_number(std::string_view text) {
  uint64_t number;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() ? std::optional(number) : std::nullopt;
}

// Reads "3.300750" as 3300.
static std::optional<uint64_t> read_millis(const std::optional<std::string>& duration) {
  auto point = duration ? duration->find('.') : std::string::npos;
  if (point == std::string::npos || duration->size() < point + 4) return std::nullopt;
  return leading_number(duration->substr(0, point) + duration->substr(point + 1, 3));
}

static const ProbeStream* find_audio(const ProbeDocument& document) {
  for (const ProbeStream& stream : document.streams)
    if (stream.codec_type == "audio" && stream.codec_name) return &stream;
  return nullptr;
}

// Returns the time from the start of the first packet to the end of the last one. For Opus, returns the timestamp of
// the last packet instead.
static Result<uint64_t> count_millis(const std::filesystem::path& file, const ProbeStream& stream) {
  auto ended = TRY(ffmpeg_utils::run_ffprobe({"-v", "quiet", "-select_streams", std::to_string(stream.index),
                                              "-show_entries", "packet=pts,duration", "-of", "csv=p=0"},
                                             {file, audio_containers}));
  bool is_opus = stream.codec_name == "opus";
  uint64_t start = std::max<int64_t>(stream.start_pts.value_or(0), 0);
  uint64_t end = 0;
  for (std::string_view left = ended.output; !left.empty() && end == 0;) {
    size_t before = left.rfind('\n');
    auto line = left.substr(before + 1);
    left = left.substr(0, before == left.npos ? 0 : before);
    auto time = leading_number(line);
    if (!time) continue;  // more about the same packet, or a packet without a time
    end = *time + (is_opus ? 0 : leading_number(line.substr(line.find(',') + 1)).value_or(0));
  }
  uint64_t ticks = is_opus ? end : end - std::min(end, start);
  auto slash = stream.time_base.find('/');
  auto numerator = leading_number(stream.time_base), denominator = leading_number(stream.time_base.substr(slash + 1));
  if (!numerator || denominator.value_or(0) == 0) return fail("file did not have a default track!");
  return static_cast<uint64_t>(static_cast<unsigned __int128>(ticks) * *numerator * 1000 / *denominator);
}

Result<BasicAudioInfo> decode_basic_audio_info(const std::filesystem::path& file) {
  auto probed = TRY(ffmpeg_utils::run_ffprobe(
      {"-v", "warning", "-show_format", "-show_streams", "-print_format", "json"}, {file, audio_containers}));
  auto document = TRY(json::read<ProbeDocument>(probed.output));
  const ProbeStream* stream = find_audio(document);
  if (!stream) return BasicAudioInfo{};

  BasicAudioInfo info{.codec_name = stream->codec_name};
  if (stream->codec_name != "opus" && probed.error_output.find(guess_warning) == std::string::npos) {
    info.duration_millis = read_millis(stream->duration);
    if (!info.duration_millis) info.duration_millis = read_millis(document.format.duration);
    if (info.duration_millis) return info;
  }
  info.duration_not_in_header = true;
  info.duration_millis = TRY(count_millis(file, *stream));
  return info;
}

Result<BasicAudioInfo> decode_basic_audio_bytes_info(std::string_view bytes) {
  auto file = TRY(TemporaryFile::create(bytes));
  return decode_basic_audio_info(file.path());
}
