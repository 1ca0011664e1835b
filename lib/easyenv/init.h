#pragma once
// How programs begin: configuration files, then logging.
#include <filesystem>
#include <optional>
#include <string>

#include "lib/easyenv/dotenv.h"

struct InitError {
  enum class Kind : uint8_t { IoError, DotEnvError, NoConfigFileFoundError } kind;
  std::string display() const;
};

// Loads a ".env" file when there is one, in the working directory or above.
void load_plain_dotenv();
// That, and then starts logging: a LOG_FILTER in a file that is loaded later comes too late. Never fails.
void init_all_with_default_logging(std::optional<std::string> default_filter = std::nullopt);

// Loads one file, looked for in the working directory and its parents, or logs why not.
Result<void, InitError> load_config_file_found_upwards(std::string_view file_name);
Result<void, InitError> load_config_file(const std::filesystem::path& file);
