#pragma once
#include "lib/result/result.h"

namespace ffmpeg_utils {

// Returns the name of an ffmpeg program that can write animated WebP, which not every build can. Looks for it only once
// per process.
Result<std::string> resolve_webp_ffmpeg();

}  // namespace ffmpeg_utils
