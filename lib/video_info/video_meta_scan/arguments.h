#pragma once
#include <vector>

#include "lib/result/result.h"

inline constexpr std::string_view usage =
    "usage: video-meta-scan <FILE|DIR> [--truncate]\n"
    "       video-meta-scan --filename <PATH>\n";

struct Arguments {
  std::string path;
  bool truncate = false;  // the names in the table of a folder
};

// The error is the line to show above the usage, also when help is asked for.
Result<Arguments> parse_arguments(const std::vector<std::string_view>& given);
