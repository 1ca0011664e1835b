#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_frames_to_mp4.h"

#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"
#include "lib/log/log.h"

namespace ffmpeg_utils {

Result<void> ffmpeg_frames_to_mp4(const std::filesystem::path& folder, std::string_view extension, uint8_t frame_rate,
                                  const std::filesystem::path& output) {
  log_info("Calling ffmpeg to convert frames to mp4...");
  Input frames(folder / fmt::format("*{}", extension), "image2",
               {"-f", "image2", "-framerate", std::to_string(frame_rate), "-pattern_type", "glob"});
  frames.most_pixels = uint64_t{4096} * 4096;
  return run_ffmpeg(frames, {"-c:v", "libx264", "-pix_fmt", "yuv420p"}, output);
}

}  // namespace ffmpeg_utils
