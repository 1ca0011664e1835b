#include "lib/ffmpeg_utils/ffprobe/measure_film.h"

#include <charconv>
#include <cmath>

#include "lib/ffmpeg_utils/saturated.h"
#include "lib/json/json.h"
#include "lib/runtime/runtime.h"

namespace ffmpeg_utils {
namespace {

constexpr size_t most_frames = 10'000;

struct Packet {
  std::optional<std::string> pts_time, dts_time, duration_time;
  std::string flags;  // contains a D if an edit list hides the packet
};
struct Document {
  std::vector<Packet> packets;
  std::vector<ProbeStream> streams;
  ProbeFormat format;
};

std::optional<double> seconds_of(const std::optional<std::string>& text) {
  double seconds = 0;
  if (!text || std::from_chars(text->data(), text->data() + text->size(), seconds).ec != std::errc()) return {};
  return seconds;
}

// Returns how long the frames are shown. If a video was trimmed on a phone, the file still contains the frames from the
// new end to the next key frame, which stay hidden. If more than that is hidden, it counts, too, because some players
// may show it.
std::optional<uint64_t> shown_millis(const std::vector<Packet>& packets, uint64_t claimed) {
  constexpr double longest_remainder = 2, longest_cut = 0.1;
  double first = std::numeric_limits<double>::max(), last = 0, last_shown = 0, last_frame = 0;
  for (const auto& packet : packets) {
    auto begins = seconds_of(packet.pts_time).or_else([&] { return seconds_of(packet.dts_time); }).value_or(last);
    double frame = seconds_of(packet.duration_time).value_or(0), ends = begins + frame;
    last = std::max(last, ends);
    if (packet.flags.contains('D')) continue;
    first = std::min(first, begins);
    if (ends > last_shown) last_shown = ends, last_frame = frame;
  }
  if (last - last_shown <= longest_remainder) last = last_shown;
  auto to_millis = [](double seconds) { return saturated<uint64_t>(std::round(seconds * 1000)); };
  const uint64_t whole = to_millis(last - first), most_cut_off = to_millis(std::min(last_frame, longest_cut));
  uint64_t millis = whole;
  // A video that was trimmed to the length in its header, or to whole seconds, may end within its last frame.
  for (uint64_t trimmed : {claimed, whole / 1000 * 1000})
    if (trimmed > 0 && trimmed < millis && whole - trimmed < most_cut_off) millis = trimmed;
  return millis > 0 ? std::optional(millis) : std::nullopt;
}

}  // namespace

Result<MeasuredFilm> measure_film(const std::filesystem::path& file) {
  auto ended =
      TRY(run_ffprobe({"-v", "quiet", "-select_streams", "V", "-read_intervals", fmt::format("%+#{}", most_frames),
                       "-show_entries", "packet=pts_time,dts_time,duration_time,flags", "-show_format", "-show_streams",
                       "-print_format", "json=compact=1"},
                      {file, video_containers}));
  return runtime::offload([&]() -> Result<MeasuredFilm> {
    auto document = TRY(json::read<Document>(ended.output));
    MeasuredFilm film{info_from_probe({std::move(document.streams), std::move(document.format)}), {}};
    uint64_t claimed = film.info.duration ? film.info.duration->duration_millis : 0;
    film.millis = shown_millis(document.packets, claimed);
    if (document.packets.size() < most_frames) return film;
    constexpr uint64_t minute = 60'000;
    film.millis = std::max({film.millis.value_or(0), claimed, minute});
    return film;
  });
}

}  // namespace ffmpeg_utils
