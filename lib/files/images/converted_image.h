#pragma once
// Converts images to PNG with ffmpeg if libvips can't read their format, or only with a loader that it marks as
// untrusted.
#include "lib/files/temporary_file.h"

Result<bool> needs_conversion(const std::filesystem::path& file);
Result<TemporaryFile> convert_to_png(const std::filesystem::path& file, uint64_t most_pixels);
