#pragma once
#include "lib/decoders/decoders.h"
#include "lib/ffmpeg_utils/input.h"

namespace ffmpeg_utils {

// Describes how much there is to encode. This determines ffmpeg's limits and how sparingly it uses memory.
struct Workload {
  double frames = 0;  // to encode
  double pixels = 0;  // per frame
  uint64_t input_size = 0;
};
// Returns limits that are high enough for any ordinary video. Fails if the input is too small to explain the work:
// ffmpeg repeats a frame until the next one is due, however long that takes. Some repetition is allowed, because slides
// and screen recordings need it.
Result<decoders::Bounds> bounds_of(const Workload& work);

struct FfmpegError {
  Error reason;
  bool is_output_empty = false;  // nothing to encode, which is only an error with "-abort_on empty_output"

  FfmpegError(Error reason, bool is_output_empty = false)
      : reason(std::move(reason)), is_output_empty(is_output_empty) {}
  std::string display() const { return reason.display(); }
};

// Encodes a video within these limits. Only a few videos are encoded at once, and further calls wait. Logs ffmpeg's
// output only if it fails.
Result<void, FfmpegError> run_ffmpeg(Input input, std::vector<std::string> options, const std::filesystem::path& output,
                                     const Workload& work);

}  // namespace ffmpeg_utils
