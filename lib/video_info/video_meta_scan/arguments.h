#pragma once
#include <vector>

#include "lib/result/result.h"

inline constexpr std::string_view usage =
    "usage: video-meta-scan <FILE|DIR> [--truncate]\n"
    "       video-meta-scan --filename <PATH>\n";

struct Arguments {
  std::string path;
  bool truncate = false;  // shorten the names in the table of a folder
};

// Fails if the arguments are invalid or ask for help. The error is the line to print above the usage.
Result<Arguments> parse_arguments(const std::vector<std::string_view>& given);
