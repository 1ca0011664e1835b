#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_trim_and_resample.h"

#include <cmath>

#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/ffmpeg_utils/saturated.h"
#include "lib/log/log.h"

namespace ffmpeg_utils {

using namespace std::chrono_literals;
using std::chrono::milliseconds, std::chrono::seconds;

std::string format_clock_text(milliseconds time) {
  auto seconds = time.count() / 1000, millis = time.count() % 1000;
  auto text = fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return millis ? fmt::format("{}.{:03}", text, millis) : text;
}

using Seconds = std::chrono::duration<double>;

// Returns the time that ffmpeg may skip without changing the result. ffmpeg starts decoding at the last key frame
// before this time. The time is just before a key frame, so that ffmpeg starts one key frame earlier, because sound
// needs a little of what came before. It is in whole seconds, which ffmpeg never rounds, because they are a whole
// number of ticks in every track of an MP4.
static seconds time_to_skip(const FfmpegTrimAndResampleArgs& arguments, const VideoExtent& video) {
  double latest = Seconds(arguments.start.value_or(0ms) - 1s).count();
  auto later = std::ranges::find_if(video.key_frames, [&](auto& frame) { return frame.shown_at > latest; });
  if (later == video.key_frames.begin()) return 0s;
  seconds time(saturated<int64_t>(std::ceil(later[-1].decoded_at) - 1));
  return time > 0s && ffprobe_finds_picture_at(arguments.input_path, time) ? time : 0s;
}

static Result<Workload> measure_work(const FfmpegTrimAndResampleArgs& arguments, const VideoExtent& video) {
  double end = arguments.end ? std::min(video.seconds, Seconds(*arguments.end).count()) : video.seconds;
  double start = arguments.start ? Seconds(*arguments.start).count() : 0;
  double rate = arguments.frame_rate ? static_cast<double>(*arguments.frame_rate) : video.frames_per_second;
  Workload work{.frames = std::max(end - start, 0.0) * rate, .pixels = video.pixels, .input_size = video.bytes};
  // A video of music with a still cover contains hardly any bytes except those of the sound.
  if (!bounds_of(work)) work.input_size += TRY(ffprobe_get_bytes_of_sound(arguments.input_path));
  return work;
}

// Makes the video playable everywhere, because few players can show H.264 with ten bits per colour or with chroma in
// full resolution. Halving the chroma needs even sides, so this crops an odd pixel, and stretches a single pixel to
// two. yuvj420p is yuv420p with the full range of values, as some phones record it.
static constexpr const char* playable =
    "scale=max(iw\\,2):max(ih\\,2),crop=trunc(iw/2)*2:trunc(ih/2)*2,format=yuv420p|yuvj420p";

// Returns the filters that remove frames to reach a lower rate. If "-r" removed them, the video would end two frames
// too late, unless "-to" cuts these off. `start` is counted from where ffmpeg begins to read, unlike `arguments.start`.
// Returns an empty string if so little remains that the filters might remove every frame.
static std::string filters_for_rate(const FfmpegTrimAndResampleArgs& arguments, const VideoExtent& video,
                                    Seconds start) {
  if (!arguments.frame_rate || video.frames_per_second <= *arguments.frame_rate) return "";
  if (arguments.end && Seconds(*arguments.end).count() < video.shown_seconds) return "";
  double remaining = video.shown_seconds - Seconds(arguments.start.value_or(0ms)).count();
  if (remaining * *arguments.frame_rate < 2) return "";
  // Without "trim", the video could begin with a frame from before the start.
  return fmt::format(",trim=start={0},fps={1}:start_time={0}", start.count(), *arguments.frame_rate);
}

Result<void, FfmpegError> ffmpeg_trim_and_resample(const FfmpegTrimAndResampleArgs& arguments) {
  auto video = TRY(ffprobe_get_extent(arguments.input_path));
  auto work = TRY(measure_work(arguments, video));
  Input input(arguments.input_path, video_containers);
  std::vector<std::string> options;
  auto add = [](std::vector<std::string>& to, std::string option, std::string value) {
    to.push_back(std::move(option));
    to.push_back(std::move(value));
  };
  auto skipped = time_to_skip(arguments, video);
  if (skipped > 0s) add(input.options, "-ss", format_clock_text(skipped));
  milliseconds start = arguments.start.value_or(0ms) - skipped;
  if (arguments.start) add(options, "-ss", format_clock_text(start));
  if (arguments.end) add(options, "-to", format_clock_text(*arguments.end - skipped));
  if (arguments.frame_rate) add(options, "-r", std::to_string(*arguments.frame_rate));
  auto rate_filters = filters_for_rate(arguments, video, start);
  add(options, "-vf", playable + rate_filters);
  // Otherwise, a silent video could begin one frame late.
  if (!rate_filters.empty()) add(options, "-fps_mode", "cfr");
  // The metadata can contain the place where the video was taken, and the chapters can name it.
  add(options, "-map_metadata", "-1");
  add(options, "-map_chapters", "-1");
  // Otherwise, ffmpeg writes a file without a frame and succeeds if there is nothing between `start` and `end`.
  add(options, "-abort_on", "empty_output");

  log_info("Calling ffmpeg...");
  return run_ffmpeg(std::move(input), std::move(options), arguments.output_path, work);
}

}  // namespace ffmpeg_utils
