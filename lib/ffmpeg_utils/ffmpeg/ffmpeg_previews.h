#pragma once
// Small pictures of a video. Each is made on one core, so that several can be under way.
#include <filesystem>

#include "lib/result/result.h"

namespace ffmpeg_utils {

struct Patience {
  bool is_short = false;     // some seconds for each picture, by the size of the video; otherwise a minute
  bool has_run_out = false;  // said of the last picture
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
