/*
 * Reads single environment variables for the typed getters and formats their errors. Unset and
 * non-UTF-8 values both come back as nullopt, so callers treat them alike.
 */
#include "lib/easyenv/env.h"

#include "lib/easyenv/variable.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"

// The ends of the names of all variables that contain an address, a key, or the name or region of a bucket.
static constexpr std::string_view trimmed_names[] = {
    "_ADDRESS",  "_DOMAIN", "_HOST", "_HOSTNAME", "_ISSUER",     "_KEY",        "_KEYS",
    "_REDIRECT", "_RELAY",  "_URL",  "_URL_PATH", "BUCKET_NAME", "REGION_NAME", "REDIS_FOR_JOB_PROGRESS"};

std::optional<std::string> read_variable(const char* name) {
  const char* value = std::getenv(name);
  if (!value || !is_utf8(value)) return std::nullopt;
  // Only the end of the name counts: "GROK_API_KEY" is trimmed because of "_KEY", but
  // "SORT_KEY_SECRET" is not. A new setting with another ending keeps its blanks until its ending
  // is listed.
  auto is_end_of_name = [name = std::string_view(name)](auto end) { return name.ends_with(end); };
  return std::string(std::ranges::any_of(trimmed_names, is_end_of_name) ? trim(value) : value);
}

std::string EnvError::display() const {
  switch (kind) {
    case Kind::NotUnicode: return "\"EnvError::NotUnicode\"";
    case Kind::ParseError: return "\"EnvError::ParseError\"";
    // Continues below the switch, with the message that names the variable.
    case Kind::RequiredNotPresent: break;
  }
  return fmt::format(R"(
EnvError::RequiredNotPresent: the following environment variable was not present:

    ---> "{}"

In development, set it in the program's configuration files (*.development.env, *.development-secrets.env).
In production, set it in the settings of the cluster.)",
                     detail);
}
