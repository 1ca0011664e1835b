#pragma once
// Makes small previews of a video. Each uses only one core, so that several can be made at once.
#include <filesystem>

#include "lib/result/result.h"

namespace ffmpeg_utils {

// The limit on the CPU time for a preview: two minutes if it may take long, or else 5 to 10 seconds, depending on the
// size of the video. If a preview exceeds its limit, the function fails and sets `takes_long`.
struct Work {
  bool may_take_long = true;
  bool takes_long = false;
};

// Makes a thumbnail of at most 320 by 320 pixels. Despite its name, this function shows a frame of the last second. It
// shows the first frame only if the last second has none, or if finding one takes more than two minutes of CPU time.
Result<void> ffmpeg_video_first_frame_to_jpg_thumbnail(const std::filesystem::path& video,
                                                       const std::filesystem::path& jpg, Work& work);
// Make animated previews of the first five seconds, at most 360 by 360 pixels large.
Result<void> ffmpeg_video_gif_preview(const std::filesystem::path& video, const std::filesystem::path& gif, Work& work);
Result<void> ffmpeg_video_webp_preview(const std::filesystem::path& video, const std::filesystem::path& webp,
                                       Work& work);

}  // namespace ffmpeg_utils
