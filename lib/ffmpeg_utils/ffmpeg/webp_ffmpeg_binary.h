#pragma once
#include "lib/result/result.h"

namespace ffmpeg_utils {

// An ffmpeg that can write animated WebP, which not every build can. It is looked for once in a process.
Result<std::string> resolve_webp_ffmpeg();

}  // namespace ffmpeg_utils
