#pragma once
// The formats that libvips lacks, or reads only with loaders that it doesn't trust. ffmpeg makes a PNG of them.
#include "lib/files/temporary_file.h"

Result<bool> needs_conversion(const std::filesystem::path& file);
Result<TemporaryFile> convert_to_png(const std::filesystem::path& file, uint64_t most_pixels);
