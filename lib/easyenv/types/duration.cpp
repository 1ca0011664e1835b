#include "lib/easyenv/env.h"
#include "lib/easyenv/types/parse_number.h"
#include "lib/easyenv/variable.h"
#include "lib/log/log.h"

std::chrono::seconds get_env_duration_seconds_or_default(const char* name, std::chrono::seconds default_value) {
  auto value = read_variable(name);
  if (!value) {
    log_warn("Env var '{}' not supplied. Using default '{}'.", name, default_value.count());
    return default_value;
  }
  // 32 bits are 136 years: deadlines made from it don't overflow.
  auto seconds = parse_number<uint32_t>(*value);
  if (seconds) return std::chrono::seconds(*seconds);
  log_warn("Env var '{}': error parsing numeric value: {}. Using default '{}'.", name, seconds.error(),
           default_value.count());
  return default_value;
}
