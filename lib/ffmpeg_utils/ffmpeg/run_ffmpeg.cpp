#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"

#include <cmath>

#include "lib/decoders/decoders.h"
#include "lib/encoding/unpacked_size.h"
#include "lib/ffmpeg_utils/saturated.h"
#include "lib/log/log.h"
#include "lib/reflect/words.h"
#include "lib/text/utf8.h"

namespace ffmpeg_utils {

using std::chrono::milliseconds;

// Almost the 15 minutes for which the proxy waits for a response, so that an accepted video can be finished even on a
// busy machine.
static constexpr std::chrono::minutes encoding_timeout(14);

// Options with which x264 needs less memory. By default it holds about sixty frames, which take 0.8 GB in full HD and
// more than 7 GB in 8K. With these options, full HD looks the same and takes a little longer, but needs less than half
// of that memory.
struct Thrift {
  double most_pixels;
  std::vector<std::string> options;
};
static const std::vector<std::string>& thrifty_options(double pixels) {
  static const Thrift levels[] = {
      {720 * 576, {}},
      {1920 * 1200, {"-threads", "4", "-x264-params", "rc-lookahead=5"}},
      {INFINITY, {"-threads", "4", "-x264-params", "sliced-threads=1:rc-lookahead=3:bframes=0:ref=1"}}};
  return std::ranges::find_if(levels, [&](const Thrift& level) { return pixels <= level.most_pixels; })->options;
}

static milliseconds seconds(double number) { return milliseconds(saturated<int64_t>(number * 1000)); }

// The estimated cost of a video. All decisions before encoding are based on it, so that an accepted video can also be
// finished.
struct Estimate {
  double pixels;  // of all frames together
  double still;   // CPU seconds if its frames hardly differ
  double detail;  // further CPU seconds if they differ, which is only possible if the input has enough bytes
};
static Estimate estimate(const Workload& work) {
  constexpr double fewest_pixels = 50e3;  // smaller frames are not much cheaper
  constexpr double seconds_a_pixel = 8e-9, seconds_a_byte = 200e-6;
  double pixels = work.frames * std::max(work.pixels, fewest_pixels);
  return {pixels, pixels * seconds_a_pixel, static_cast<double>(work.input_size) * seconds_a_byte};
}

Result<decoders::Bounds> bounds_of(const Workload& work) {
  constexpr double always_explained = 250;  // in seconds; ten minutes of a still picture in full HD
  constexpr double least_memory = 1.25e9, most_memory = 3.6e9, memory_of_a_pixel = 110;
  constexpr double least_seconds = 120;
  constexpr double least_output = 32e6, output_of_a_pixel = 0.004;
  auto [pixels, still, detail] = estimate(work);
  if (!(still <= always_explained + 2 * detail))  // written so that it also rejects NaN
    return fail(fmt::format("the video is too costly to process: its {} bytes would expand to {:.0f} frames",
                            work.input_size, work.frames));
  return decoders::Bounds{
      .memory = saturated<size_t>(std::clamp(work.pixels * memory_of_a_pixel, least_memory, most_memory)),
      .cpu_time = seconds(least_seconds + still + detail),
      .file_size =
          saturated<uint64_t>(least_output + pixels * output_of_a_pixel) + largest_unpacked_size(work.input_size)};
}

static process::Usage expected_usage(const Workload& work) {
  constexpr double memory_of_a_pixel = 35, liveliness = 3;
  return {saturated<size_t>(work.pixels * memory_of_a_pixel), seconds(estimate(work).still * liveliness)};
}

Result<void, FfmpegError> run_ffmpeg(Input input, std::vector<std::string> options, const std::filesystem::path& output,
                                     const Workload& work) {
  auto bounds = TRY(bounds_of(work));
  input.options.insert(input.options.end(), {"-threads", "2"});  // each thread holds a frame
  const auto& thrifty = thrifty_options(work.pixels);
  options.insert(options.end(), thrifty.begin(), thrifty.end());
  options.insert(options.end(), {"-nostats", "-y", file_argument(output)});
  auto command = command_reading("ffmpeg", input, options);
  command.largest_output = 4096;  // the end contains the reason for a failure
  command.timeout = encoding_timeout;
  auto expected = expected_usage(work);
  constexpr std::chrono::seconds soon(30);
  if (expected.cpu_time > soon)  // lets short encodings go first, but still gets a share
    command.arguments.insert(command.arguments.begin(), {"nice", "-n", "5"});
  auto ended = TRY(decoders::run(decoders::Kind::Encoding, std::move(command), bounds, expected));
  if (ended.is_success()) return {};
  log_error("bad exit status: {}; stderr: {}", ended.status(), to_valid_utf8(ended.error_output));
  // ffmpeg 5 reports the first text, and ffmpeg 7 the second.
  bool is_output_empty =
      ended.error_output.contains("\nEmpty output\n") || ended.error_output.contains("Output file is empty");
  return fail(FfmpegError(Error("ffmpeg failed: " + quoted_text(ended.status())), is_output_empty));
}

}  // namespace ffmpeg_utils
