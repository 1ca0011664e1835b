#pragma once
#include <filesystem>
#include <string_view>

#include "lib/result/result.h"

struct Mp4Info {
  uint64_t duration_millis = 0;  // of the whole movie
  // These describe the longest video track, and are zero if there is none.
  double frame_rate = 0;  // frames per second, rounded down to a whole number
  uint16_t width = 0, height = 0;
};
// Reads the header of an MP4 file, not its media.
Result<Mp4Info> get_mp4_info_for_bytes(std::string_view bytes);
Result<Mp4Info> get_mp4_info_for_file(const std::filesystem::path& file);  // which must not change meanwhile
