#pragma once
// Reads settings from the process environment:
//   auto workers = TRY(get_env_num<uint64_t>("NUM_WORKERS", 8));
//
// An empty value counts as set. A value that isn't valid UTF-8 counts as unset. All functions log a warning if the
// variable is unset.
//
// Blanks around addresses, keys and names of buckets are removed, because `docker --env-file` keeps them. The
// variable's name decides that: see `trimmed_names` in env.cpp. Other values, such as passwords, stay unchanged.
#include <chrono>
#include <concepts>
#include <filesystem>
#include <optional>
#include <string>

#include "lib/result/result.h"

struct EnvError {
  enum class Kind : uint8_t { NotUnicode, ParseError, RequiredNotPresent } kind;
  std::string detail;  // the reason for a ParseError, or the name of a missing variable
  std::string display() const;
};

Result<std::string, EnvError> get_env_string_required(const char* name);
std::optional<std::string> get_env_string_optional(const char* name);
std::string get_env_string_or_default(const char* name, std::string_view default_value);

// Reads an integer, or a bool written as "true" or "false". Returns an error if the value is invalid, not the default.
template <std::integral T>
Result<T, EnvError> get_env_num(const char* name, std::type_identity_t<T> default_value);
// Returns nullopt if the variable is unset or its value is invalid.
template <std::integral T>
std::optional<T> get_env_num_optional(const char* name);

// Accepts "true", "TRUE", "false" and "FALSE". Returns the default for anything else.
bool get_env_bool_or_default(const char* name, bool default_value);
// Returns the default if the value is invalid.
std::chrono::seconds get_env_duration_seconds_or_default(const char* name, std::chrono::seconds default_value);
// Returns an error if the value is invalid.
Result<std::chrono::milliseconds, EnvError> get_env_millis(const char* name, uint64_t default_value);
// Replaces %lumora_root% in the value with the root folder of the checkout.
std::optional<std::filesystem::path> get_env_pathbuf_optional(const char* name);
std::filesystem::path get_env_pathbuf_or_default(const char* name, std::string_view default_path);
