#pragma once
#include <filesystem>
#include <string_view>

#include "lib/result/result.h"

namespace ffmpeg_utils {

// Makes a video of the pictures in the folder that have this extension, in the order of their names.
Result<void> ffmpeg_frames_to_mp4(const std::filesystem::path& folder, std::string_view extension, uint8_t frame_rate,
                                  const std::filesystem::path& output);

}  // namespace ffmpeg_utils
