#pragma once
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"

namespace ffmpeg_utils {

struct MeasuredFilm {
  VideoInfo info;                  // according to the headers
  std::optional<uint64_t> millis;  // how long its frames are shown, whatever the headers say; absent if it has none
};
// Measures the length of a video by its frames. This takes hardly longer than reading the headers, because only the
// first 10,000 frames are read. A video with more frames counts as at least a minute, and as longer if its headers say
// so.
Result<MeasuredFilm> measure_film(const std::filesystem::path& file);

}  // namespace ffmpeg_utils
