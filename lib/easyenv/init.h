#pragma once
// The start of a program: loads configuration files, then sets up logging.
#include <filesystem>
#include <optional>
#include <string>

#include "lib/easyenv/dotenv.h"

struct InitError {
  enum class Kind : uint8_t { IoError, DotEnvError, NoConfigFileFoundError } kind;
  std::string display() const;
};

// Loads the first file ".env" in the working directory or one of its parents, and prints whether that worked. Fails if
// the file exists but can't be read to its end.
Result<void> load_plain_dotenv();
// Calls load_plain_dotenv(), then sets up logging. A LOG_FILTER in a file that is loaded later has no effect.
void init_all_with_default_logging(std::optional<std::string> default_filter = std::nullopt);

// Loads the first file of this name in the working directory or one of its parents. Logs the reason if that fails.
Result<void, InitError> load_config_file_found_upwards(std::string_view file_name);
Result<void, InitError> load_config_file(const std::filesystem::path& file);
