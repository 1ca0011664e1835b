#pragma once
#include <source_location>

#include "lib/log/log.h"
#include "lib/mysql/mysql.h"

namespace mysql_queries {

// Returns the result unchanged. If it is an error, first logs it as "WHAT: ERROR" for the module of the calling source:
//   return log_failure(LogLevel::Warn, "user badges query error", db.fetch_all<UserBadge>(...));
template <class T, class E>
Result<T, E> log_failure(LogLevel level, std::string_view what, Result<T, E> result,
                         std::source_location where = std::source_location::current()) {
  if (!result) {
    std::string error;
    if constexpr (requires { result.error().debug(); }) error = result.error().debug();
    else error = debug(result.error());
    logging::write_formatted(level, where.file_name(), "{}: {}", fmt::make_format_args(what, error));
  }
  return result;
}

}  // namespace mysql_queries
