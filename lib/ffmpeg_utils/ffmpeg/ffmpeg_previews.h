#pragma once
// Small pictures of a video. Each is made on one core, so that several can be under way.
#include <filesystem>

#include "lib/result/result.h"

namespace ffmpeg_utils {

// A preview takes long that needs more than some seconds of a core, by the size of the video.
struct Work {
  bool may_take_long = true;  // two minutes of a core
  bool takes_long = false;    // said of the last preview, which was given up
};

// Fits into 320 by 320, and in spite of its name shows the last second, unless no frame of that is found in time.
Result<void> ffmpeg_video_first_frame_to_jpg_thumbnail(const std::filesystem::path& video,
                                                       const std::filesystem::path& jpg, Work& work);
// These two fit into 360 by 360 and show the first five seconds.
Result<void> ffmpeg_video_gif_preview(const std::filesystem::path& video, const std::filesystem::path& gif, Work& work);
Result<void> ffmpeg_video_webp_preview(const std::filesystem::path& video, const std::filesystem::path& webp,
                                       Work& work);

}  // namespace ffmpeg_utils
