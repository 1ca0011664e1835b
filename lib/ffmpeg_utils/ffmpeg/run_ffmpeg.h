#pragma once
#include "lib/ffmpeg_utils/input.h"

namespace ffmpeg_utils {

// Only a few run at once, and the others wait. What ffmpeg says is only shown when it fails.
Result<void> run_ffmpeg(const Input& input, std::vector<std::string> options, const std::filesystem::path& output);

}  // namespace ffmpeg_utils
