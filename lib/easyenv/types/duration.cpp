/*
 * Reads durations as whole numbers and caps them at 100 years. Bad seconds give the default, but
 * bad milliseconds are an error.
 */
#include "lib/easyenv/env.h"
#include "lib/easyenv/variable.h"
#include "lib/log/log.h"
#include "lib/text/parse_number.h"

// Deadlines calculated from longer durations would overflow.
static constexpr std::chrono::seconds longest = std::chrono::years(100);

std::chrono::seconds get_env_duration_seconds_or_default(const char* name, std::chrono::seconds default_value) {
  auto value = read_variable(name);
  if (!value) {
    log_warn("Env var '{}' not supplied. Using default '{}'.", name, default_value.count());
    return default_value;
  }
  auto seconds = parse_number<uint64_t>(*value);
  // The comparison is unsigned and comes before the conversion, so huge values can't turn
  // negative: 99999999999 becomes 3155695200.
  if (seconds) return std::chrono::seconds(std::min<uint64_t>(*seconds, longest.count()));
  log_warn("Env var '{}': error parsing numeric value: {}. Using default '{}'.", name, seconds.error(),
           default_value.count());
  return default_value;
}

Result<std::chrono::milliseconds, EnvError> get_env_millis(const char* name, uint64_t default_value) {
  auto millis = TRY(get_env_num<uint64_t>(name, default_value));
  // The default passes through the same cap, here 3155695200000.
  return std::chrono::milliseconds(std::min<uint64_t>(millis, std::chrono::milliseconds(longest).count()));
}
