/*
 * Tells whether a token belongs to a live session of the given user. A missing row gives false,
 * while a failed query is passed on as an error.
 */
#include "schema/database/mysql_queries/queries/users/user_sessions/own_live_session.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

namespace mysql_queries {

Result<bool, DatabaseError> is_own_live_session(Transactor db, std::string_view session_token, const UserToken& user) {
  auto session = TRY(db.fetch_optional<RedeemedSessionRecord>(
      fmt::format("{}s.token = ? AND s.user_token = ?", select_own_live_session), session_token, user));
  return session.has_value();
}

}  // namespace mysql_queries
