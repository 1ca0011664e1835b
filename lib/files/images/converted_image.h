#pragma once
// The formats that libvips lacks, or reads only with loaders that it doesn't trust. ffmpeg makes a PNG of them.
#include <string_view>

#include "lib/files/temporary_file.h"

bool needs_conversion(std::string_view bytes);
Result<TemporaryFile> convert_to_png(std::string_view bytes, uint64_t most_pixels);
