/*
 * Finds a user's token by the lowercased username. Unlike get_username_by_user_token, it doesn't
 * leave out deleted accounts.
 */
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<std::optional<UserToken>, DatabaseError> get_user_token_by_username(Transactor db, std::string_view username) {
  return db.fetch_optional<UserToken>("SELECT token FROM users WHERE username = ? LIMIT 1", to_lower(username));
}

}  // namespace mysql_queries
