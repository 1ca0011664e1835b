/*
 * Finds one account for a moderator by email address, username or token. The three functions share
 * the statement from select_where and differ in the condition and in how they prepare their input.
 * Accounts that the user or a moderator deleted count as not found. A failed query is logged as a
 * warning under the function's own name and passed on.
 */
#include "lib/input_checks/input_checks.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

// The condition is put into the SQL text and followed by AND, so it must be fixed text with a ?
// for the input, and an OR in it would need parentheses.
static std::string select_where(std::string_view condition) {
  return fmt::format(R"(
      SELECT
        users.token AS user_token,
        users.username,
        users.display_name,
        users.username_is_generated,
        users.is_temporary,
        users.username_is_not_customized,
        users.email_address,
        users.email_confirmed,
        users.email_is_synthetic,
        users.is_without_password,
        users.ip_address_creation,
        users.ip_address_last_login,
        users.maybe_avatar_media_file_token,
        users.email_gravatar_hash,
        users.is_banned,
        users.created_at,
        users.updated_at
      FROM users
      WHERE {}
        AND users.user_deleted_at IS NULL
        AND users.mod_deleted_at IS NULL
      LIMIT 1)",
                     condition);
}

Result<std::optional<LookupUserForModerationResult>, DatabaseError> lookup_user_for_moderation_by_email(
    Transactor db, std::string_view email_address) {
  return log_failure(LogLevel::Warn, "lookup_user_for_moderation_by_email query error",
                     db.fetch_optional<LookupUserForModerationResult>(select_where("email_address = ?"),
                                                                      clean_email_address(email_address)));
}

Result<std::optional<LookupUserForModerationResult>, DatabaseError> lookup_user_for_moderation_by_username(
    Transactor db, std::string_view username) {
  // The name is trimmed and lowercased in the same way as in lookup_user_for_login.
  return log_failure(
      LogLevel::Warn, "lookup_user_for_moderation_by_username query error",
      db.fetch_optional<LookupUserForModerationResult>(select_where("username = ?"), to_lower(trim(username))));
}

Result<std::optional<LookupUserForModerationResult>, DatabaseError> lookup_user_for_moderation_by_token(
    Transactor db, std::string_view user_token) {
  // The token is bound as given, without trimming.
  return log_failure(LogLevel::Warn, "lookup_user_for_moderation_by_token query error",
                     db.fetch_optional<LookupUserForModerationResult>(select_where("token = ?"), user_token));
}

}  // namespace mysql_queries
