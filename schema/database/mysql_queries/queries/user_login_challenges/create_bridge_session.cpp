/*
 * Creates a one-year session for the user who approved a login challenge.
 */
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"

namespace mysql_queries {

Result<BridgeSession, DatabaseError> create_bridge_session(Transactor db, const UserSessionToken& session,
                                                           const UserToken& deciding_user,
                                                           std::string_view ip_address) {
  // Checks the account and inserts the session in one statement, so that a ban cannot fall between
  // the two. If the SELECT finds no user, nothing is inserted.
  auto inserted = TRY(db.execute(R"(
      INSERT INTO user_sessions (token, user_token, ip_address_creation, maybe_creation_type, expires_at)
      SELECT ?, token, ?, 'device_approval', NOW() + INTERVAL 1 YEAR
      FROM users
      WHERE token = ?
        AND is_banned = FALSE
        AND user_deleted_at IS NULL
        AND mod_deleted_at IS NULL)",
                                 session, ip_address, deciding_user));
  // Use the id, which mark_redeemed() takes, only if a row was inserted.
  return BridgeSession{inserted.rows_affected, inserted.last_insert_id};
}

}  // namespace mysql_queries
