#pragma once
// Reads lists in text form, with one entry per line. Ignores a byte order mark, white space around the entries,
// empty lines, and lines that begin with #.
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "lib/result/result.h"

std::vector<std::string_view> list_entries(std::string_view text);
// Also ignores lines that are not valid UTF-8.
Result<std::vector<std::string>> read_list_file(const std::filesystem::path& path);
