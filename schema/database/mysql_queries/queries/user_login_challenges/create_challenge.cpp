/*
 * Stores a new login challenge, from which the device and the browser each find the row by their
 * own digest.
 */
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"

namespace mysql_queries {

Result<void, DatabaseError> create_challenge(Transactor db, const NewLoginChallenge& challenge) {
  // NOW() is constant within a statement, so the two times are exactly 20 minutes apart.
  TRY(db.execute(R"(
      INSERT INTO user_login_challenges
      SET
        token = ?,
        approval_token_sha256 = ?,
        device_token_sha256 = ?,
        confirmation_code = ?,
        ip_address_creation = ?,
        status = 'pending',
        created_at = NOW(),
        expires_at = NOW() + INTERVAL 20 MINUTE)",
                 challenge.token, challenge.approval_token_sha256, challenge.device_token_sha256,
                 challenge.confirmation_code, challenge.ip_address));
  return {};
}

}  // namespace mysql_queries
