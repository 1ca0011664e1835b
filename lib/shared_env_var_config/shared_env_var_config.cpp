/*
 * Gives each shared setting one function, which fixes the name of its environment variable, its
 * type and its default, so that programs can't disagree about them.
 */
#include "lib/shared_env_var_config/shared_env_var_config.h"

#include "lib/easyenv/env.h"

std::string env_get_mysql_connection_string_or_default() {
  return get_env_string_or_default("MYSQL_URL", "mysql://lumora@localhost/lumora");
}

bool env_enable_paging_default_false() { return get_env_bool_or_default("ENABLE_PAGING", false); }
// These three have no default, so callers must handle nullopt.
std::optional<std::string> env_optional_rootly_api_key() { return get_env_string_optional("ROOTLY_API_KEY"); }
std::optional<std::string> env_optional_rootly_notification_target_type() {
  return get_env_string_optional("ROOTLY_NOTIFICATION_TARGET_TYPE");
}
std::optional<std::string> env_optional_rootly_notification_target_id() {
  return get_env_string_optional("ROOTLY_NOTIFICATION_TARGET_ID");
}
