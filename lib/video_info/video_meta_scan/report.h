#pragma once
#include "lib/result/result.h"

// All that the video tells of its maker, a line each, or one line that says that it tells nothing.
Result<std::string> single_file_report(std::string_view path, std::string_view bytes);

// By the tag that ffmpeg writes. It drops the marks of the services.
inline bool is_reencoded(std::string_view encoder_tag) { return encoder_tag.starts_with("Lavf"); }
