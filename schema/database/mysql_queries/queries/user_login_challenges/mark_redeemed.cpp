/*
 * Ties an approved login challenge to the session that was created for the device.
 */
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"

namespace mysql_queries {

Result<uint64_t, DatabaseError> mark_redeemed(Transactor db, uint64_t challenge_id, uint64_t user_session_id,
                                              std::string_view ip_address) {
  // Call create_bridge_session() first, because its id is stored here. If no row changes, that
  // session remains unless the caller rolls it back.
  return TRY(db.execute(R"(
      UPDATE user_login_challenges
      SET
        status = 'redeemed',
        maybe_redeemed_user_session_id = ?,
        maybe_ip_address_redemption = ?,
        maybe_redeemed_at = NOW()
      WHERE id = ?
        AND status = 'approved'
        AND expires_at > NOW()
        AND maybe_redeemed_user_session_id IS NULL)",
                        user_session_id, ip_address, challenge_id))
      .rows_affected;
}

}  // namespace mysql_queries
