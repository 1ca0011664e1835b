#pragma once
// Reads configuration files with lines of the form KEY=value. "export" before the key, quotes around the value and
// comments are allowed. Variables that are already set in the environment are not overwritten.
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "lib/result/result.h"

// Sets the variables of the file. Stops with an error at a line that it can't read; the variables above that line stay
// set.
Result<void> load_dotenv(const std::filesystem::path& file);
// Loads the file that find_file_upwards() returns.
Result<void> load_dotenv_found_upwards(std::string_view file_name);

// Returns the first regular file of this name in the working directory or one of its parents.
std::optional<std::filesystem::path> find_file_upwards(std::string_view name);
std::optional<std::filesystem::path> find_upwards(std::string_view name,
                                                  const std::function<bool(const std::filesystem::path&)>& is_wanted);

struct DotenvEntry {
  std::string key, value;
  bool operator==(const DotenvEntry&) const = default;
};
// Returns nullopt for an empty line or a comment. The error says what is wrong with the line.
Result<std::optional<DotenvEntry>> parse_dotenv_line(std::string_view line);
