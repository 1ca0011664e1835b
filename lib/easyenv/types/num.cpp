/*
 * Parses integers and strict booleans from the environment. get_env_num() uses the default only
 * for an unset variable and reports a bad value as an error, while get_env_num_optional() turns
 * both cases into nullopt.
 */
#include "lib/easyenv/env.h"
#include "lib/easyenv/variable.h"
#include "lib/log/log.h"
#include "lib/reflect/type.h"
#include "lib/text/parse_number.h"

template <std::integral T>
Result<T, EnvError> get_env_num(const char* name, std::type_identity_t<T> default_value) {
  auto value = read_variable(name);
  if (!value) {
    log_warn("Env var '{}' not supplied. Using default '{}'.", name, default_value);
    return default_value;
  }
  auto number = parse_number<T>(*value);
  if (number) return *number;
  auto reason = variant_name(number.error());
  // The value appears only in the log; the returned error holds just the reason.
  log_error("Can't parse value '{}'. Error: {}", debug(*value), reason);
  log_error("Env var '{}' can't be used.", name);
  return fail(EnvError{EnvError::Kind::ParseError, fmt::format("Can't parse value: {}", reason)});
}

template <std::integral T>
std::optional<T> get_env_num_optional(const char* name) {
  // An unset variable becomes an empty text, which fails to parse like any invalid number.
  auto number = parse_number<T>(get_env_string_optional(name).value_or(""));
  return number ? std::optional(*number) : std::nullopt;
}

// The templates are defined in this file, so other files can link only against the types listed
// here. A new type needs its own line.
template std::optional<uint8_t> get_env_num_optional<uint8_t>(const char*);
template std::optional<int32_t> get_env_num_optional<int32_t>(const char*);
template std::optional<int64_t> get_env_num_optional<int64_t>(const char*);

template Result<bool, EnvError> get_env_num<bool>(const char*, bool);
template Result<uint8_t, EnvError> get_env_num<uint8_t>(const char*, uint8_t);
template Result<uint16_t, EnvError> get_env_num<uint16_t>(const char*, uint16_t);
template Result<uint32_t, EnvError> get_env_num<uint32_t>(const char*, uint32_t);
template Result<uint64_t, EnvError> get_env_num<uint64_t>(const char*, uint64_t);
template Result<int64_t, EnvError> get_env_num<int64_t>(const char*, int64_t);
