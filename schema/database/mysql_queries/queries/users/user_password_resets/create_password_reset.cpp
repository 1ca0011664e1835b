/*
 * Stores a reset code for a user under a newly generated token, keeping only what
 * stored_credential makes of the code. The given password_version must be the user's current one,
 * or the lookup will never accept the code.
 */
#include "schema/database/mysql_queries/queries/users/user_password_resets/user_password_resets.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

Result<void, DatabaseError> create_password_reset(Transactor db, const UserToken& user,
                                                  std::string_view public_reset_token, uint32_t password_version,
                                                  std::string_view ip_address) {
  // The expiry uses the database's clock, which the lookup also compares against.
  TRY(db.execute(R"(
      INSERT INTO user_password_resets
      SET
        token = ?,
        user_token = ?,
        public_reset_token = ?,
        current_password_version = ?,
        ip_address_creation = ?,
        expires_at = NOW() + INTERVAL 3 HOUR)",
                 PasswordResetToken::generate(), user, stored_credential(public_reset_token), password_version,
                 ip_address));
  return {};
}

}  // namespace mysql_queries
