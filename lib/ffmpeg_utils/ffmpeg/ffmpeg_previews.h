#pragma once
// Makes small previews of a video. Each uses only one core, so that several can be made at once.
#include <filesystem>

#include "lib/result/result.h"

namespace ffmpeg_utils {

// The CPU time for a preview is limited to a few seconds, depending on the size of the video, unless it may take long.
struct Work {
  bool may_take_long = true;  // allows two minutes of CPU time
  bool takes_long = false;    // set by the functions if a preview exceeded its limit
};

// Makes a thumbnail of at most 320 by 320 pixels. Despite its name, this function shows a frame of the last second. It
// shows the first frame only if there is none in the last second, or if finding one takes too long.
Result<void> ffmpeg_video_first_frame_to_jpg_thumbnail(const std::filesystem::path& video,
                                                       const std::filesystem::path& jpg, Work& work);
// Make animated previews of the first five seconds, at most 360 by 360 pixels large.
Result<void> ffmpeg_video_gif_preview(const std::filesystem::path& video, const std::filesystem::path& gif, Work& work);
Result<void> ffmpeg_video_webp_preview(const std::filesystem::path& video, const std::filesystem::path& webp,
                                       Work& work);

}  // namespace ffmpeg_utils
