/*
 * Configures the log's filter and style from the environment.
 */
#include "lib/easyenv/logging.h"

#include "lib/easyenv/variable.h"
#include "lib/log/log.h"

namespace easyenv {

void init_env_logger(std::optional<std::string> default_filter) {
  auto filter = read_variable("LOG_FILTER");
  if (!filter) {
    filter = default_filter.value_or("info");
    fmt::print("Setting default logging level to \"{}\", override with env var LOG_FILTER.\n", *filter);
    std::fflush(stdout);
    // Keeps files that are loaded later from setting another filter. Overwriting also replaces a
    // value that isn't UTF-8.
    setenv("LOG_FILTER", filter->c_str(), /*overwrite=*/1);
  }
  logging::set_filter(*filter);
  logging::set_style(read_variable("LOG_STYLE").value_or("auto"));
}

}  // namespace easyenv
