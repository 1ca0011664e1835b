/*
 * Looks up live sessions by adding conditions to select_own_live_session. That text ends in AND,
 * so the condition must follow directly, and it refers to the session as s.
 */
#include "schema/database/mysql_queries/queries/users/user_sessions/own_live_session.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

namespace mysql_queries {

Result<std::optional<RedeemedSessionRecord>, DatabaseError> find_redeemed_session(Transactor db,
                                                                                  uint64_t user_session_id,
                                                                                  std::string_view user_token) {
  // The id alone isn't enough: the session must also belong to the given user and come from a
  // device approval. A mismatch in any of the three gives nullopt, just like a session that has
  // ended.
  return db.fetch_optional<RedeemedSessionRecord>(
      fmt::format("{}s.id = ? AND s.user_token = ? AND s.maybe_creation_type = ?", select_own_live_session),
      user_session_id, user_token, UserWebSessionCreationType::DeviceApproval);
}

Result<bool, DatabaseError> is_own_live_session(Transactor db, std::string_view session_token, const UserToken& user) {
  auto session = TRY(db.fetch_optional<RedeemedSessionRecord>(
      fmt::format("{}s.token = ? AND s.user_token = ?", select_own_live_session), session_token, user));
  return session.has_value();
}

}  // namespace mysql_queries
