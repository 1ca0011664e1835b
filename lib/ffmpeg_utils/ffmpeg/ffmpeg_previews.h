#pragma once
// Small pictures of a video. Each is made on one core, so that several can be under way, and within a minute.
#include <filesystem>

#include "lib/result/result.h"

namespace ffmpeg_utils {

// Fits into 320 by 320, and in spite of its name shows the last second, unless that has no frame.
Result<void> ffmpeg_video_first_frame_to_jpg_thumbnail(const std::filesystem::path& video,
                                                       const std::filesystem::path& jpg);
// These two fit into 360 by 360 and show the first five seconds.
Result<void> ffmpeg_video_gif_preview(const std::filesystem::path& video, const std::filesystem::path& gif);
Result<void> ffmpeg_video_webp_preview(const std::filesystem::path& video, const std::filesystem::path& webp);

}  // namespace ffmpeg_utils
