#pragma once
#include <string>
#include <vector>

#include "lib/result/result.h"

namespace ffmpeg_utils {

// What ffmpeg says is only shown when it fails.
Result<void> run_ffmpeg(std::vector<std::string> arguments);

}  // namespace ffmpeg_utils
