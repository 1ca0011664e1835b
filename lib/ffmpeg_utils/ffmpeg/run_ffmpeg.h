#pragma once
#include "lib/ffmpeg_utils/input.h"

namespace ffmpeg_utils {

// What ffmpeg may take, and how thriftily it works, follows from this.
struct Workload {
  double frames = 0;  // to encode
  double pixels = 0;  // of each
  uint64_t input_size = 0;
};
// Makes a film. Only a few are made at once, and the others wait. What ffmpeg says is only shown when it fails.
Result<void> run_ffmpeg(Input input, std::vector<std::string> options, const std::filesystem::path& output,
                        const Workload& work);

}  // namespace ffmpeg_utils
