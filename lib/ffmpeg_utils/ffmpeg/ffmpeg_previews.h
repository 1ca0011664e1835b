#pragma once
// Small pictures of a video. Each is made on one core, so that several can be under way.
#include <chrono>
#include <filesystem>

#include "lib/result/result.h"

namespace ffmpeg_utils {

struct Patience {
  std::chrono::seconds cpu_time = std::chrono::seconds(60);  // for each picture; none takes longer than a minute anyway
  bool has_run_out = false;                                  // said of the last one
};

// Fits into 320 by 320, and in spite of its name shows the last second, unless that has no frame or takes seconds to
// find.
Result<void> ffmpeg_video_first_frame_to_jpg_thumbnail(const std::filesystem::path& video,
                                                       const std::filesystem::path& jpg, Patience& patience);
// These two fit into 360 by 360 and show the first five seconds.
Result<void> ffmpeg_video_gif_preview(const std::filesystem::path& video, const std::filesystem::path& gif,
                                      Patience& patience);
Result<void> ffmpeg_video_webp_preview(const std::filesystem::path& video, const std::filesystem::path& webp,
                                       Patience& patience);

}  // namespace ffmpeg_utils
