#pragma once
// Reads the tool's settings from its environment and from a secrets file. Their values are never logged, except for the
// URLs of databases, without user and password.
#include <filesystem>

#include "lib/mysql/mysql.h"

// Reads lines of the form KEY=value, with or without quotes. Unlike a dotenv file, it overrides the environment and has
// no escape sequences.
Result<void> load_secrets_file(const std::filesystem::path& path);

std::string redact_db_url(std::string_view url);  // without user and password

// Returns a pool for the database in this setting, after it has connected successfully.
Result<mysql::Pool> get_mysql(const char* url_setting);
