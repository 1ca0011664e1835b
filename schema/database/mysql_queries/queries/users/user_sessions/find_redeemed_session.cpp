#include "schema/database/mysql_queries/queries/users/user_sessions/live_session.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/own_live_session.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

namespace mysql_queries {

Result<std::optional<RedeemedSessionRecord>, DatabaseError> find_redeemed_session(Transactor db,
                                                                                  uint64_t user_session_id,
                                                                                  std::string_view user_token) {
  return db.fetch_optional<RedeemedSessionRecord>(
      fmt::format("{}s.id = ? AND s.user_token = ? AND s.maybe_creation_type = ?", select_own_live_session),
      user_session_id, user_token, UserWebSessionCreationType::DeviceApproval);
}

Result<bool, DatabaseError> is_own_live_session(Transactor db, std::string_view session_token, const UserToken& user) {
  auto session = TRY(db.fetch_optional<RedeemedSessionRecord>(
      fmt::format("{}s.token = ? AND s.user_token = ?", select_own_live_session), session_token, user));
  return session.has_value();
}

Result<std::optional<UserToken>, DatabaseError> find_session_actor(Transactor db, std::string_view session_token,
                                                                   const UserToken& user) {
  return db.fetch_optional<UserToken>(fmt::format(R"(
      SELECT COALESCE(maybe_impersonation_user_token, user_token) AS actor
      FROM user_sessions
      WHERE {} AND user_sessions.user_token = ?)",
                                                  live_session_with_token),
                                      session_token, user);
}

}  // namespace mysql_queries
