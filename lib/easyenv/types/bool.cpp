/*
 * Reads a switch that never fails: exactly four spellings are accepted, and anything else, even
 * "1" or an empty value, logs a warning and gives the default.
 */
#include "lib/easyenv/env.h"
#include "lib/easyenv/variable.h"
#include "lib/log/log.h"
#include "lib/reflect/type.h"

bool get_env_bool_or_default(const char* name, bool default_value) {
  auto value = read_variable(name);
  if (!value) {
    log_warn("Env var '{}' not supplied. Using default '{}'.", name, default_value);
    return default_value;
  }
  if (value == "true" || value == "TRUE") return true;
  if (value == "false" || value == "FALSE") return false;
  log_warn("Env var '{}': error parsing boolean value: {}. Using default '{}'.", name, debug(*value), default_value);
  return default_value;
}
