/*
 * Writes the first frame of a picture to a PNG file, within the given bounds.
 */
#pragma once
#include "lib/decoders/decoders.h"
#include "lib/ffmpeg_utils/input.h"

namespace ffmpeg_utils {

Result<void> ffmpeg_picture_to_png(const Input& picture, const std::filesystem::path& png,
                                   const decoders::Bounds& bounds);

}  // namespace ffmpeg_utils
