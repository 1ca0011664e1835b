#pragma once
#include "lib/ffmpeg_utils/input.h"

namespace ffmpeg_utils {

// Fails for a picture whose decoding takes more memory than that, in bytes.
Result<void> ffmpeg_picture_to_png(const Input& picture, const std::filesystem::path& png, size_t largest_memory);

}  // namespace ffmpeg_utils
