/*
 * Reads texts from the environment, with three answers to an unset variable: an error, nullopt or
 * the default. An empty value is returned as it is.
 */
#include "lib/easyenv/env.h"
#include "lib/easyenv/variable.h"
#include "lib/log/log.h"

Result<std::string, EnvError> get_env_string_required(const char* name) {
  if (auto value = read_variable(name)) return *std::move(value);
  log_warn("Required env var '{}' not supplied.", name);
  // The detail is the variable's name, which EnvError::display() prints.
  return fail(EnvError{EnvError::Kind::RequiredNotPresent, name});
}

std::optional<std::string> get_env_string_optional(const char* name) {
  auto value = read_variable(name);
  if (!value) log_warn("Env var '{}' not supplied.", name);
  return value;
}

std::string get_env_string_or_default(const char* name, std::string_view default_value) {
  if (auto value = read_variable(name)) return *std::move(value);
  log_warn("Env var '{}' not supplied. Using default '{}'.", name, default_value);
  return std::string(default_value);
}
