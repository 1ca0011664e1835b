#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_frames_to_mp4.h"

#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"
#include "lib/ffmpeg_utils/file_argument.h"
#include "lib/log/log.h"

namespace ffmpeg_utils {

Result<void> ffmpeg_frames_to_mp4(const std::filesystem::path& folder, std::string_view extension, uint8_t frame_rate,
                                  const std::filesystem::path& output) {
  log_info("Calling ffmpeg to convert frames to mp4...");
  return run_ffmpeg({"-framerate", std::to_string(frame_rate), "-pattern_type", "glob", "-i",
                     fmt::format("{}/*{}", file_argument(folder), extension), "-c:v", "libx264", "-pix_fmt", "yuv420p",
                     file_argument(output)});
}

}  // namespace ffmpeg_utils
