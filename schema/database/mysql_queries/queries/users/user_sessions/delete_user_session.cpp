/*
 * Ends a session by setting deleted_at, which keeps the row.
 */
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

namespace mysql_queries {

Result<void, DatabaseError> delete_user_session(Transactor db, std::string_view session_token) {
  // A token that is unknown or has already ended matches no row, and that still counts as success.
  TRY(db.execute("UPDATE user_sessions SET deleted_at = NOW() WHERE token = ? AND deleted_at IS NULL", session_token));
  return {};
}

}  // namespace mysql_queries
