#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"

#include <charconv>
#include <cmath>

#include "lib/ffmpeg_utils/file_argument.h"
#include "lib/files/temporary_file.h"
#include "lib/json/json.h"
#include "lib/text/utf8.h"

namespace ffmpeg_utils {

static constexpr std::chrono::seconds probe_timeout(60);
static constexpr size_t largest_probe_output = 256 << 20;  // packets of many hours

Result<process::Ended> run_ffprobe(std::vector<std::string> options, const std::filesystem::path& file) {
  options.insert(options.begin(), "ffprobe");
  options.push_back(file_argument(file));
  auto ended = TRY(process::run(
      {.arguments = std::move(options), .timeout = probe_timeout, .largest_output = largest_probe_output}));
  if (ended.timed_out) return fail(fmt::format("ffprobe exceeded timeout of {} seconds", probe_timeout.count()));
  if (ended.is_success()) return ended;
  return fail(fmt::format("ffprobe exited with status code {}: {}",
                          ended.by_signal ? ended.status() : std::to_string(ended.code),
                          to_valid_utf8(ended.error_output)));
}

Result<ProbeDocument> ffprobe(const std::filesystem::path& file) {
  auto ended = TRY(run_ffprobe({"-v", "quiet", "-show_format", "-show_streams", "-print_format", "json"}, file));
  return TRY(json::read<ProbeDocument>(ended.output));
}

// The whole text as a number, or none.
template <class T>
static std::optional<T> parse_number(std::string_view text) {
  T number{};
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

static uint32_t saturated(double number) { return static_cast<uint32_t>(std::clamp(number, 0.0, double(UINT32_MAX))); }

// "12.345678" is 12346.
static std::optional<Duration> read_duration(const std::optional<std::string>& text) {
  if (!text) return std::nullopt;
  auto point = std::min(text->find('.'), text->size());
  std::string_view whole = std::string_view(*text).substr(0, point);
  if (whole.starts_with('+')) whole.remove_prefix(1);
  auto seconds = parse_number<uint32_t>(whole);
  auto fraction = parse_number<float>("0." + text->substr(std::min(point + 1, text->size())));
  if (!seconds || !fraction) return std::nullopt;
  return Duration{*text, saturated(saturated(*seconds * 1000.0) + double(saturated(std::round(*fraction * 1000.0f))))};
}

// "25" or "30000/1001"
static std::optional<FrameRate> read_frame_rate(const std::string& text) {
  auto slash = text.find('/');
  auto rate = parse_number<float>(std::string_view(text).substr(0, slash));
  auto divisor = slash == text.npos ? 1.0f : parse_number<float>(std::string_view(text).substr(slash + 1));
  if (!rate || !divisor) return std::nullopt;
  float value = *rate / *divisor;
  if (!std::isfinite(value) || value <= 0) return std::nullopt;
  return FrameRate{text, value};
}

VideoInfo info_from_probe(const ProbeDocument& document) {
  auto stream = std::ranges::find_if(document.streams, [](const ProbeStream& stream) {
    return stream.codec_type == "video" && stream.disposition.attached_pic == 0;
  });
  if (stream == document.streams.end()) return {};

  VideoInfo info;
  if (stream->width.value_or(0) >= 1 && stream->height.value_or(0) >= 1)
    info.dimensions = Dimensions{*stream->width, *stream->height};
  info.duration = read_duration(stream->duration);
  if (!info.duration) info.duration = read_duration(document.format.duration);
  info.frame_rate = read_frame_rate(stream->avg_frame_rate);
  if (!info.frame_rate) info.frame_rate = read_frame_rate(stream->r_frame_rate);
  return info;
}

Result<VideoInfo> ffprobe_get_info(const std::filesystem::path& file) { return info_from_probe(TRY(ffprobe(file))); }

Result<VideoInfo> ffprobe_get_info_from_bytes(std::string_view bytes) {
  auto file = TRY(TemporaryFile::create(bytes));
  return ffprobe_get_info(file.path());
}

static uint64_t magnitude(int64_t number) { return number < 0 ? -static_cast<uint64_t>(number) : number; }

Result<std::optional<FfprobeDimensions>> ffprobe_get_dimensions(const std::filesystem::path& file) {
  auto document = TRY(ffprobe(file));
  const ProbeStream *sized = nullptr, *timed = nullptr;
  for (const ProbeStream& stream : document.streams) {
    if (stream.codec_type != "video") continue;
    if (!sized && stream.width && stream.height) sized = &stream;
    if (!timed && stream.duration_ts) timed = &stream;
  }
  if (!sized || !timed) return std::nullopt;
  return FfprobeDimensions{magnitude(*sized->width), magnitude(*sized->height), magnitude(*timed->duration_ts)};
}

}  // namespace ffmpeg_utils
