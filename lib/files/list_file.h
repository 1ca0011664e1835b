#pragma once
// Lists kept as text: one entry a line, white space around it dropped, empty lines and lines that begin with # skipped.
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "lib/result/result.h"

std::vector<std::string_view> list_entries(std::string_view text);
// Lines that are not UTF-8 are skipped as well.
Result<std::vector<std::string>> read_list_file(const std::filesystem::path& path);
