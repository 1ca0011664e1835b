/*
 * Runs ffprobe on video files and turns its text into numbers. Each question goes through
 * run_ffprobe, which applies the limits on time, memory and output. ffprobe() asks for the JSON
 * description that info_from_probe and others choose from, while the extent and the size of the
 * sound come from lists of packets with one line each. A failed run is an error, but a value that
 * can't be read becomes absent, zero or a fallback.
 */
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"

#include <charconv>
#include <cmath>
#include <ranges>

#include "lib/decoders/decoders.h"
#include "lib/ffmpeg_utils/saturated.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/temporary_file.h"
#include "lib/json/json.h"
#include "lib/runtime/runtime.h"
#include "lib/text/utf8.h"

namespace ffmpeg_utils {

static constexpr std::chrono::seconds probe_timeout(60);
// Leaves about 55 bytes for each of the 300,000 packet lines that ffprobe_get_extent asks for at
// most.
static constexpr size_t largest_probe_output = 16 << 20;

// The limits depend on the file's size, because a few bytes can announce millions of packets. ffprobe also decodes the
// first frames, which are large in 8K.
static decoders::Bounds bounds_of(const std::filesystem::path& file) {
  constexpr size_t least_memory = 224 << 20;
  constexpr std::chrono::seconds least_time(3);
  constexpr std::chrono::microseconds for_a_byte(2);
  size_t size = filesys::file_size(file).value_or(0);
  // A file of 1,000,000 bytes gets 3 + 2 = 5 seconds. If the size can't be read, it counts as 0
  // and the least values apply.
  return {least_memory + size, least_time + std::chrono::floor<std::chrono::milliseconds>(size * for_a_byte)};
}

Result<process::ExitResult> run_ffprobe(const std::vector<std::string>& options, const Input& input) {
  auto command = command_reading("ffprobe", input, options);
  command.timeout = probe_timeout;
  command.largest_output = largest_probe_output;
  auto ended = TRY(decoders::run(decoders::Kind::Decoding, std::move(command), bounds_of(input.file)));
  // Comes before the look at the exit status, so that a run stopped for its time is reported as
  // such.
  if (ended.timed_out) return fail(fmt::format("ffprobe exceeded timeout of {} seconds", probe_timeout.count()));
  if (ended.is_success()) return ended;
  // The error output can quote bytes from the file, so it is made valid UTF-8 before it becomes
  // part of a message.
  return fail(fmt::format("ffprobe exited with status code {}: {}",
                          ended.by_signal ? ended.status() : std::to_string(ended.code),
                          to_valid_utf8(ended.error_output)));
}

Result<ProbeDocument> ffprobe(const Input& input) {
  auto ended = TRY(run_ffprobe({"-v", "quiet", "-show_format", "-show_streams", "-print_format", "json"}, input));
  return TRY(json::read<ProbeDocument>(ended.output));
}

// Returns nullopt unless the whole text is a number. Also reads fractions.
template <class T>
static std::optional<T> whole_text_as(std::string_view text) {
  T number{};
  // from_chars accepts neither leading spaces nor a plus sign, but for fractions it does read
  // "inf" and "nan". Callers that can't use those must check for them.
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

// Reads "12.345678" as 12,346 milliseconds.
static std::optional<Duration> read_duration(const std::optional<std::string>& text) {
  if (!text) return std::nullopt;
  auto point = std::min(text->find('.'), text->size());
  std::string_view whole = std::string_view(*text).substr(0, point);
  if (whole.starts_with('+')) whole.remove_prefix(1);
  auto seconds = whole_text_as<uint32_t>(whole);
  // Puts "0." before the digits after the point, so "12.345678" gives 0.345678 and "5" gives "0.",
  // which reads as 0. The position is limited to the text's size because substr throws beyond it.
  auto fraction = whole_text_as<float>("0." + text->substr(std::min(point + 1, text->size())));
  if (!seconds || !fraction) return std::nullopt;
  auto millis = [](double number) { return saturated<uint32_t>(number); };
  // Both the product and the sum are limited to 32 bits, so a huge duration becomes the largest
  // number instead of wrapping around.
  return Duration{*text, millis(millis(*seconds * 1000.0) + double(millis(std::round(*fraction * 1000.0f))))};
}

// Reads "25" or "30000/1001".
static std::optional<FrameRate> read_frame_rate(const std::string& text) {
  auto slash = text.find('/');
  auto rate = whole_text_as<float>(std::string_view(text).substr(0, slash));
  auto divisor = slash == text.npos ? 1.0f : whole_text_as<float>(std::string_view(text).substr(slash + 1));
  if (!rate || !divisor) return std::nullopt;
  float value = *rate / *divisor;
  // Refuses "0/0", which is NaN, and "25/0", which is infinite, as well as zero and negative
  // rates.
  if (!std::isfinite(value) || value <= 0) return std::nullopt;
  return FrameRate{text, value};
}

// Returns true if players turn the video by 90 degrees to the left or right. Phones store upright videos like that.
static bool lies_on_its_side(const ProbeStream& stream) {
  return stream.side_data_list && std::ranges::any_of(*stream.side_data_list, [](const ProbeSideData& data) {
           // The remainder keeps the sign, so 270 gives 90 and -90 gives -90. Half turns give 0.
           return std::abs(data.rotation.value_or(0) % 180) == 90;
         });
}

// Describes the first video stream that isn't an attached picture, such as cover art. Each value
// stands alone: a missing one doesn't discard the others. The stream's duration is preferred to
// the container's, which may include longer sound.
VideoInfo info_from_probe(const ProbeDocument& document) {
  auto stream = std::ranges::find_if(document.streams, [](const ProbeStream& stream) {
    return stream.codec_type == "video" && stream.disposition.attached_pic == 0;
  });
  if (stream == document.streams.end()) return {};

  VideoInfo info;
  if (stream->width.value_or(0) >= 1 && stream->height.value_or(0) >= 1)
    info.dimensions = Dimensions{*stream->width, *stream->height};
  if (info.dimensions && lies_on_its_side(*stream)) std::swap(info.dimensions->width, info.dimensions->height);
  info.duration = read_duration(stream->duration);
  if (!info.duration) info.duration = read_duration(document.format.duration);
  info.frame_rate = read_frame_rate(stream->avg_frame_rate);
  if (!info.frame_rate) info.frame_rate = read_frame_rate(stream->r_frame_rate);
  return info;
}

Result<VideoInfo> ffprobe_get_info(const std::filesystem::path& file) {
  return info_from_probe(TRY(ffprobe({file, video_containers})));
}

Result<VideoInfo> ffprobe_get_info_from_bytes(std::string_view bytes) {
  // The variable keeps the temporary file alive until the probe has ended.
  auto file = TRY(TemporaryFile::create(bytes));
  return ffprobe_get_info(file.path());
}

// Converts before negating, because the smallest int64_t has no positive counterpart of its own
// type.
static uint64_t magnitude(int64_t number) { return number < 0 ? -static_cast<uint64_t>(number) : number; }

Result<std::optional<FfprobeDimensions>> ffprobe_get_dimensions(const std::filesystem::path& file) {
  auto document = TRY(ffprobe({file, video_containers}));
  // The sides and the duration may come from different video streams. The sides are as stored,
  // without regard to rotation, and the duration is in the stream's own time units.
  const ProbeStream *sized = nullptr, *timed = nullptr;
  for (const ProbeStream& stream : document.streams) {
    if (stream.codec_type != "video") continue;
    if (!sized && stream.width && stream.height) sized = &stream;
    if (!timed && stream.duration_ts) timed = &stream;
  }
  if (!sized || !timed) return std::nullopt;
  return FfprobeDimensions{magnitude(*sized->width), magnitude(*sized->height), magnitude(*timed->duration_ts)};
}

// Returns the frame rate that ffmpeg would choose: the stream's base rate, unless that is so high that it can only be
// the unit of the timestamps.
static float chosen_frame_rate(const ProbeStream& stream) {
  auto base = read_frame_rate(stream.r_frame_rate), average = read_frame_rate(stream.avg_frame_rate);
  if (!base) return 25;
  // A base of 90,000 with an average of 30 gives 30. A base of 240 with an average of 120 stays
  // 240, because 120 isn't below 70.
  bool is_unit = base->frames_per_second > 210 && average && average->frames_per_second < 70;
  return is_unit ? average->frames_per_second : base->frames_per_second;
}

// The parts point into the text, which has to outlive them.
static std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  for (auto part : std::views::split(text, separator)) parts.emplace_back(part.begin(), part.end());
  return parts;
}

// Each line consists of a packet's two times and its duration, any of which may be "N/A", its size and its flags.
static void count_frames(std::string_view packets, double start, VideoExtent& extent) {
  constexpr double most_of_a_pixel = 0.2;  // in bytes; more don't make a frame any costlier
  auto most_of_a_frame = saturated<uint64_t>(extent.pixels * most_of_a_pixel);
  for (auto line : split(packets, '\n')) {
    auto fields = split(line, ',');
    if (fields.size() < 5) continue;
    auto number = [&](size_t field) { return whole_text_as<double>(fields[field]).value_or(0); };
    // A time of "N/A" reads as 0, so the larger of the two is the one that is known. A packet at
    // 1.0 that lasts 0.04 ends at 1.04, less the start of the file.
    double end = std::max(number(0), number(1)) + number(2) - start;
    extent.seconds = std::max(extent.seconds, end);
    // The flag D marks packets that are decoded but not shown, for example because an edit list
    // hides them. They count for the work but not for the visible length.
    if (!fields[4].contains('D')) extent.shown_seconds = std::max(extent.shown_seconds, end);
    extent.bytes += std::min(saturated<uint64_t>(number(3)), most_of_a_frame);
    if (fields[4].starts_with('K')) extent.key_frames.push_back({number(0) - start, number(1) - start});
  }
}

Result<VideoExtent> ffprobe_get_extent(const std::filesystem::path& file) {
  auto document = TRY(ffprobe({file, video_containers}));
  VideoExtent extent;
  for (const ProbeStream& stream : document.streams) {
    if (stream.codec_type != "video" || stream.disposition.attached_pic != 0) continue;
    double pixels = static_cast<double>(stream.width.value_or(0)) * static_cast<double>(stream.height.value_or(0));
    // Takes the largest frame and the highest rate of all video streams, even if they belong to
    // different ones, so the estimate errs upwards.
    extent.pixels = std::max(extent.pixels, pixels);
    extent.frames_per_second = std::max<double>(extent.frames_per_second, chosen_frame_rate(stream));
  }
  auto packets =
      TRY(run_ffprobe({"-v", "quiet", "-select_streams", "V", "-read_intervals", "%+#300000", "-show_entries",
                       "packet=pts_time,dts_time,duration_time,size,flags", "-of", "csv=p=0"},
                      {file, video_containers}));
  double start = whole_text_as<double>(document.format.start_time.value_or("")).value_or(0);
  // Fills extent through a reference, so this has to end before extent is returned.
  runtime::offload([&] { count_frames(packets.output, start, extent); });
  return extent;
}

Result<uint64_t> ffprobe_get_bytes_of_sound(const std::filesystem::path& file) {
  auto sizes =
      TRY(run_ffprobe({"-v", "quiet", "-select_streams", "a", "-show_entries", "packet=size", "-of", "csv=p=0"},
                      {file, video_containers}));
  return runtime::offload([&] {
    uint64_t sum = 0;
    // Lines without a number, such as the empty one after the last line break, add 0.
    for (auto size : split(sizes.output, '\n')) sum += whole_text_as<uint64_t>(size).value_or(0);
    return sum;
  });
}

// Goes to the given time, reads a single packet and asks for the type of the picture decoded from
// it. A failed run counts as no picture.
bool ffprobe_finds_picture_at(const std::filesystem::path& file, std::chrono::seconds time) {
  auto picture =
      run_ffprobe({"-v", "quiet", "-select_streams", "V", "-read_intervals", fmt::format("{}%+#1", time.count()),
                   "-show_entries", "frame=pict_type", "-of", "csv=p=0"},
                  {file, video_containers});
  return picture && picture->output.starts_with('I');
}

}  // namespace ffmpeg_utils
