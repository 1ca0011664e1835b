/*
 * Looks up the session of an approving user by its token, using the shared query for live
 * sessions.
 */
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/own_live_session.h"

namespace mysql_queries {

Result<std::optional<RedeemedSessionRecord>, DatabaseError> find_approving_session(Transactor db,
                                                                                   std::string_view session_token) {
  // The shared text has to end where a condition can follow.
  return db.fetch_optional<RedeemedSessionRecord>(fmt::format("{}s.token = ?", select_own_live_session), session_token);
}

}  // namespace mysql_queries
