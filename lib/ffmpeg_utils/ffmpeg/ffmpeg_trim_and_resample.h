#pragma once
#include <chrono>
#include <filesystem>
#include <optional>

#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"

namespace ffmpeg_utils {

struct FfmpegTrimAndResampleArgs {
  std::optional<std::chrono::milliseconds> start, end;  // of the part to keep
  std::filesystem::path input_path;
  std::filesystem::path output_path;  // its extension determines the container
  std::optional<uint8_t> frame_rate;
};
// Writes the part between `start` and `end`, and decodes little more than that. Fails with `is_output_empty` if that
// part has neither pictures nor sound. Also fails if the video has only a few frames that would have to be repeated for
// hours.
Result<void, FfmpegError> ffmpeg_trim_and_resample(const FfmpegTrimAndResampleArgs& arguments);

// Returns a text such as "01:02:05.042", without the fraction if it is zero.
std::string format_clock_text(std::chrono::milliseconds time);

}  // namespace ffmpeg_utils
