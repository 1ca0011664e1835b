#pragma once
// Configuration files with lines  KEY=value  (export before the key, quotes around the value and comments are allowed).
// What the environment holds already wins over every file.
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "lib/result/result.h"

// Variables that stand before a line that can't be read are set all the same.
Result<void> load_dotenv(const std::filesystem::path& file);
// The first regular file of that name in the working directory or a parent of it.
Result<void> load_dotenv_found_upwards(std::string_view file_name);

std::optional<std::filesystem::path> find_upwards(std::string_view name,
                                                  const std::function<bool(const std::filesystem::path&)>& is_wanted);

struct DotenvEntry {
  std::string key, value;
  bool operator==(const DotenvEntry&) const = default;
};
// None for empty lines and comments; the error says what is wrong with the line.
Result<std::optional<DotenvEntry>> parse_dotenv_line(std::string_view line);
