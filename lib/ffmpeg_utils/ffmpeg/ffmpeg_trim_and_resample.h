#pragma once
#include <chrono>
#include <filesystem>
#include <optional>

#include "lib/result/result.h"

namespace ffmpeg_utils {

struct FfmpegTrimAndResampleArgs {
  std::optional<std::chrono::milliseconds> start, end;  // of the part that is kept
  std::filesystem::path input_path;
  std::filesystem::path output_path;  // its extension chooses the container
  std::optional<uint8_t> frame_rate;
};
// Decodes little more than that part. Refuses a video whose few frames would have to be repeated for hours.
Result<void> ffmpeg_trim_and_resample(const FfmpegTrimAndResampleArgs& arguments);

// 01:02:05.042; without the fraction when it is zero.
std::string format_clock_text(std::chrono::milliseconds time);

}  // namespace ffmpeg_utils
