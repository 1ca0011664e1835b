#pragma once
// Settings that several programs use.
#include <optional>
#include <string>

// Returns MYSQL_URL, or else the URL of a database on this machine that needs no password.
std::string env_get_mysql_connection_string_or_default();

bool env_enable_paging_default_false();
std::optional<std::string> env_optional_rootly_api_key();
std::optional<std::string> env_optional_rootly_notification_target_type();
std::optional<std::string> env_optional_rootly_notification_target_id();
