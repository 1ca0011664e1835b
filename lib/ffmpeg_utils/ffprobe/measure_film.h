#pragma once
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"

namespace ffmpeg_utils {

struct MeasuredFilm {
  VideoInfo info;                  // as the headers have it
  std::optional<uint64_t> millis;  // as long as its frames are shown, whatever the headers tell; none without frames
};
// Takes hardly longer than a look at the headers: of many frames only the first 10,000 are read. A film that has more
// counts as a minute at least, and its headers may only make it longer.
Result<MeasuredFilm> measure_film(const std::filesystem::path& file);

}  // namespace ffmpeg_utils
