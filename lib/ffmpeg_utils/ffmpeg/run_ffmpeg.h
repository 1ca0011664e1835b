#pragma once
#include "lib/decoders/decoders.h"
#include "lib/ffmpeg_utils/input.h"

namespace ffmpeg_utils {

// What ffmpeg may take, and how thriftily it works, follows from this.
struct Workload {
  double frames = 0;  // to encode
  double pixels = 0;  // of each
  uint64_t input_size = 0;
};
// Fails if the input is too small to explain the work: ffmpeg repeats a frame until the next is due, however long that
// is, and slides and recordings of a screen need some of that. An honest film ends within these bounds.
Result<decoders::Bounds> bounds_of(const Workload& work);

// Makes a film within them. Only a few are made at once, and the others wait. What ffmpeg says is only shown when it
// fails.
Result<void> run_ffmpeg(Input input, std::vector<std::string> options, const std::filesystem::path& output,
                        const Workload& work);

}  // namespace ffmpeg_utils
