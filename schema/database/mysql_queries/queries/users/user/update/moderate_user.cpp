/*
 * Stores a moderator's decisions about an account. A ban is written through update_user together
 * with its notes and the moderator's token, while a role is written directly.
 */
#include "schema/database/mysql_queries/queries/users/user/update/update_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<void, DatabaseError> set_user_ban_status(Transactor db, const UserToken& user, bool is_banned,
                                                std::string_view mod_notes, const UserToken& moderator) {
  return update_user(db, user, "is_banned = ?, maybe_mod_comments = ?, maybe_mod_user_token = ?", is_banned, mod_notes,
                     moderator);
}

// Doesn't change the row's version.
Result<void, DatabaseError> set_user_role(Transactor db, const UserToken& user, std::string_view role_slug) {
  // An unknown user isn't an error: no row matches, and the call succeeds.
  TRY(db.execute("UPDATE users SET user_role_slug = ? WHERE token = ? LIMIT 1", role_slug, user));
  return {};
}

}  // namespace mysql_queries
