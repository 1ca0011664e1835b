#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

namespace mysql_queries {

Result<std::optional<RedeemedSessionRecord>, DatabaseError> find_redeemed_session(Transactor db,
                                                                                  uint64_t user_session_id,
                                                                                  std::string_view user_token) {
  return db.fetch_optional<RedeemedSessionRecord>(R"(
      SELECT
        s.id,
        s.token,
        s.user_token,
        u.username
      FROM user_sessions AS s
      JOIN users AS u ON u.token = s.user_token
      WHERE s.id = ?
        AND s.user_token = ?
        AND s.maybe_creation_type = ?
        AND s.deleted_at IS NULL
        AND s.expires_at > NOW()
        AND s.maybe_impersonation_user_token IS NULL
        AND u.is_banned = FALSE
        AND u.user_deleted_at IS NULL
        AND u.mod_deleted_at IS NULL)",
                                                  user_session_id, user_token,
                                                  UserWebSessionCreationType::DeviceApproval);
}

}  // namespace mysql_queries
