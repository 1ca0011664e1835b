/*
 * Reads the names of one account by its token. An account that the user or a moderator deleted
 * counts as not found, and a failed query is logged as a warning before it is returned.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<std::optional<UserNames>, DatabaseError> get_username_by_user_token(Transactor db, const UserToken& user) {
  auto found = db.fetch_optional<UserNames>(R"(
      SELECT
        username,
        display_name,
        username_is_generated,
        username_is_not_customized
      FROM users
      WHERE token = ?
        AND user_deleted_at IS NULL
        AND mod_deleted_at IS NULL
      LIMIT 1)",
                                            user);
  return log_failure(LogLevel::Warn, "get_username_by_user_token query error", std::move(found));
}

}  // namespace mysql_queries
