#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_trim_and_resample.h"

#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"

namespace ffmpeg_utils {

std::string format_clock_text(std::chrono::milliseconds time) {
  auto seconds = time.count() / 1000, millis = time.count() % 1000;
  auto text = fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return millis ? fmt::format("{}.{:03}", text, millis) : text;
}

// The result has a steady rate: ffmpeg repeats each frame until the next is due, however long that is. Slides and
// recordings of a screen need some of that.
static Result<Workload> measure_work(const FfmpegTrimAndResampleArgs& arguments) {
  constexpr double repetitions_of_a_frame = 120;
  constexpr double further_pixels = 20e9;  // a still picture in full HD for some minutes
  constexpr double fewest_pixels = 1e6;    // smaller frames are not much cheaper
  using Seconds = std::chrono::duration<double>;

  auto video = TRY(ffprobe_get_extent(arguments.input_path));
  double end = arguments.end ? std::min(video.seconds, Seconds(*arguments.end).count()) : video.seconds;
  double start = arguments.start ? Seconds(*arguments.start).count() : 0;
  double rate = arguments.frame_rate ? static_cast<double>(*arguments.frame_rate) : video.frames_per_second;
  double frames = (end - start) * rate;
  if (frames > video.frames * repetitions_of_a_frame + further_pixels / std::max(video.pixels, fewest_pixels))
    return fail(fmt::format("the video's {} frames would become {:.0f}", video.frames, frames));
  auto size = TRY(filesys::file_size(arguments.input_path));
  return Workload{frames, video.pixels, size};
}

Result<void> ffmpeg_trim_and_resample(const FfmpegTrimAndResampleArgs& arguments) {
  auto work = TRY(measure_work(arguments));
  std::vector<std::string> options;
  auto add = [&](std::string option, std::string value) {
    options.push_back(std::move(option));
    options.push_back(std::move(value));
  };
  if (arguments.start) add("-ss", format_clock_text(*arguments.start));
  if (arguments.end) add("-to", format_clock_text(*arguments.end));
  if (arguments.frame_rate) add("-r", std::to_string(*arguments.frame_rate));

  log_info("Calling ffmpeg...");
  return run_ffmpeg({arguments.input_path, video_containers}, std::move(options), arguments.output_path, work);
}

}  // namespace ffmpeg_utils
