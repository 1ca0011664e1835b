#pragma once
// Settings from the process environment:  auto workers = TRY(get_env_num<uint64_t>("NUM_WORKERS", 8));
//
// An empty value counts as set and nothing is trimmed; a value that isn't valid UTF-8 counts as unset. A reader logs
// when it has to do without the variable.
#include <chrono>
#include <concepts>
#include <filesystem>
#include <optional>
#include <string>

#include "lib/result/result.h"

struct EnvError {
  enum class Kind : uint8_t { NotUnicode, ParseError, RequiredNotPresent } kind;
  std::string detail;  // the reason of a ParseError, the name of a missing variable
  std::string display() const;
};

Result<std::string, EnvError> get_env_string_required(const char* name);
std::optional<std::string> get_env_string_optional(const char* name);
std::string get_env_string_or_default(const char* name, std::string_view default_value);

// Integers, and bool as "true" or "false". A value that can't be read is an error, never the default.
template <std::integral T>
Result<T, EnvError> get_env_num(const char* name, std::type_identity_t<T> default_value);
// Here a value that can't be read counts as unset.
template <std::integral T>
std::optional<T> get_env_num_optional(const char* name);

// "true", "TRUE", "false" or "FALSE".
bool get_env_bool_or_default(const char* name, bool default_value);
std::chrono::seconds get_env_duration_seconds_or_default(const char* name, std::chrono::seconds default_value);
// Unlike the seconds, a value that can't be read is an error.
Result<std::chrono::milliseconds, EnvError> get_env_millis(const char* name, uint64_t default_value);
// %lumora_root% in the value stands for the folder of the checkout.
std::optional<std::filesystem::path> get_env_pathbuf_optional(const char* name);
std::filesystem::path get_env_pathbuf_or_default(const char* name, std::string_view default_path);
