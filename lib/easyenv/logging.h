#pragma once
#include <optional>
#include <string>

namespace easyenv {

// Sets up logging from LOG_FILTER (the default filter, else "info", when it is unset) and LOG_STYLE ("always", "never";
// otherwise colours appear on a terminal).
void init_env_logger(std::optional<std::string> default_filter);

}  // namespace easyenv
