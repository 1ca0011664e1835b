/*
 * Reads the whole users table in one query, without a filter, order or limit, so banned and
 * deleted accounts are included and the result grows with the table.
 */
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<std::vector<UserForList>, DatabaseError> list_users(Transactor db) {
  return db.fetch_all<UserForList>(R"(
      SELECT
        id AS user_id,
        token AS user_token,
        username,
        display_name,
        email_gravatar_hash AS gravatar_hash,
        is_banned,
        user_role_slug,
        ip_address_creation,
        ip_address_last_login,
        ip_address_last_update,
        created_at,
        updated_at
      FROM users)");
}

}  // namespace mysql_queries
