/*
 * Puts settings into the process environment and opens database pools from them.
 * load_secrets_file() applies its lines with setenv, and get_mysql() reads the environment, so a
 * URL from the file is only found if the file was loaded first. A bad line is skipped with a
 * warning, while a file that can't be read or isn't UTF-8 fails the whole load.
 */
#include "cli/production/backfill-tool/settings.h"

#include "lib/easyenv/env.h"
#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"
#include "lib/mysql/first_connection.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"

// Strips one pair, and only if both ends are the same quote, so "a' stays as it is. The size check
// keeps a lone quote from being its own partner.
static std::string_view without_quotes(std::string_view value) {
  bool is_quoted = value.size() >= 2 && value.front() == value.back() && (value[0] == '"' || value[0] == '\'');
  return is_quoted ? value.substr(1, value.size() - 2) : value;
}

// Returns the key. Error messages don't quote the line, because it may be part of a secret.
static Result<std::string> set_variable(std::string_view line) {
  // Only the first '=' separates, so A=b=c sets A to b=c.
  auto equals = line.find('=');
  if (equals == line.npos) return fail("line without '='");
  // setenv takes C strings, so a NUL would silently cut off the rest.
  if (line.contains('\0')) return fail("line with a NUL character");
  // Trimming comes before unquoting, so that spaces inside the quotes survive.
  std::string key(trim(line.substr(0, equals))), value(without_quotes(trim(line.substr(equals + 1))));
  if (key.empty()) return fail("empty key");
  setenv(key.c_str(), value.c_str(), 1);
  return key;
}

Result<void> load_secrets_file(const std::filesystem::path& path) {
  auto shown = filesys::path_to_string(path);
  auto text = filesys::file_read_bytes(path);
  if (text && !is_utf8(*text)) text = fail("it is not UTF-8");
  if (!text) return fail(fmt::format("Could not read secrets file at {} : {}", shown, text.error().display()));

  std::vector<std::string> keys;
  std::istringstream lines(*text);
  size_t number = 0;
  for (std::string whole; std::getline(lines, whole);) {
    // Blank lines and remarks count too, so that the number in a warning matches the line in the
    // file.
    ++number;
    auto line = trim(whole);
    if (line.empty() || line.starts_with('#')) continue;
    if (auto key = set_variable(line)) keys.push_back(*key);
    else log_warn("secrets {}:{}: ignoring {}", shown, number, key.error().display());
  }
  log_info("Loaded {} key(s) from {} ({} bytes): [{}]", keys.size(), shown, text->size(), fmt::join(keys, ", "));
  return {};
}

std::string redact_db_url(std::string_view url) {
  auto at = url.rfind('@'), scheme_end = url.find("://");
  if (at == url.npos) return std::string(url);
  return fmt::format("{}***{}", scheme_end < at ? url.substr(0, scheme_end + 3) : "", url.substr(at));
}

Result<mysql::Pool> get_mysql(const char* url_setting) {
  auto url = TRY(get_env_string_required(url_setting));
  log_info("Connecting to MySQL {}: {}", url_setting, redact_db_url(url));
  auto max_connections = TRY(get_env_num<uint32_t>("MYSQL_MAX_CONNECTIONS", 20));
  return mysql::connect({.url = url, .max_connections = max_connections});
}
