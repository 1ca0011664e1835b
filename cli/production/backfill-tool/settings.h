#pragma once
// The tool's settings come from its environment, and from a file of secrets. No value of either gets into the log.
#include <filesystem>

#include "lib/mysql/mysql.h"

// Lines of KEY=value, with or without quotes. Unlike a dotenv file it wins over the environment and knows no escapes.
Result<void> load_secrets_file(const std::filesystem::path& path);

std::string redact_db_url(std::string_view url);  // without user and password

// To the database that the setting names, which has been reached.
Result<mysql::Pool> get_mysql(const char* url_setting);
