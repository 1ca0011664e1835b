/*
 * Encodes a folder of pictures as an H.264 video. The amount of work is measured first, because
 * run_ffmpeg derives its limits from it.
 */
#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_frames_to_mp4.h"

#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"

namespace ffmpeg_utils {

static Workload measure_work(const Input& frames, const std::filesystem::path& folder, std::string_view extension) {
  Workload work{.pixels = static_cast<double>(frames.most_pixels)};
  // If the probe fails or finds no stream, `most_pixels` remains as the estimate, which is the
  // largest size set for these frames.
  if (auto first = ffprobe(frames); first && !first->streams.empty())
    work.pixels = static_cast<double>(first->streams[0].width.value_or(0) * first->streams[0].height.value_or(0));
  runtime::offload([&] {
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(folder, ignored)) {
      // `extension` must include the dot, as in ".png", because path::extension() does. The glob
      // pattern below then selects files by the same ending.
      if (entry.path().extension() != extension) continue;
      ++work.frames;
      work.input_size += entry.file_size(ignored);
    }
  });
  return work;
}

Result<void> ffmpeg_frames_to_mp4(const std::filesystem::path& folder, std::string_view extension, uint8_t frame_rate,
                                  const std::filesystem::path& output) {
  log_info("Calling ffmpeg to convert frames to mp4...");
  Input frames(folder / fmt::format("*{}", extension), "image2",
               {"-f", "image2", "-framerate", std::to_string(frame_rate), "-pattern_type", "glob"});
  // This has to be set before measure_work, which reads it.
  frames.most_pixels = uint64_t{4096} * 4096;
  return run_ffmpeg(frames, {"-c:v", "libx264", "-pix_fmt", "yuv420p"}, output,
                    measure_work(frames, folder, extension));
}

}  // namespace ffmpeg_utils
