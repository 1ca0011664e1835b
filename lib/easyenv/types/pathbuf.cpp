/*
 * Reads paths from the environment and fills in the root of the checkout.
 */
#include "lib/easyenv/env.h"
#include "lib/easyenv/repository_root.h"
#include "lib/easyenv/variable.h"
#include "lib/log/log.h"
#include "lib/reflect/words.h"

std::optional<std::filesystem::path> get_env_pathbuf_optional(const char* name) {
  if (auto value = read_variable(name)) return get_substituted_path(*std::move(value));
  log_warn("Env var '{}' not present.", name);
  return std::nullopt;
}

std::filesystem::path get_env_pathbuf_or_default(const char* name, std::string_view default_path) {
  if (auto value = read_variable(name)) return get_substituted_path(*std::move(value));
  log_warn("Env var '{}' not supplied. Using default '{}'.", name, quoted_text(default_path));
  // The default is returned as it stands: a placeholder is replaced only in values that come from
  // the environment.
  return default_path;
}
