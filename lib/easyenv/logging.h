#pragma once
#include <optional>
#include <string>

namespace easyenv {

// Sets up logging. The filter is LOG_FILTER, or else the default filter, or else "info". LOG_STYLE is "always" or
// "never"; otherwise the log has colors only on a terminal.
void init_env_logger(std::optional<std::string> default_filter);

}  // namespace easyenv
