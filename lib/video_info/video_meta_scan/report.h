#pragma once
#include "lib/result/result.h"

// Returns everything that the video's metadata says about its origin, one line per field, or a single line if there is
// nothing.
Result<std::string> single_file_report(std::string_view path, std::string_view bytes);

// Returns true if ffmpeg wrote the file, which removes the metadata of the services.
inline bool is_reencoded(std::string_view encoder_tag) { return encoder_tag.starts_with("Lavf"); }
