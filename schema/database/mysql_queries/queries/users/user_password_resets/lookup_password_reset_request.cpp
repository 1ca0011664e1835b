/*
 * Finds the reset that belongs to a code, provided that it can still be redeemed. It changes
 * nothing, so a code stays valid until change_password_from_password_reset marks it.
 */
#include "schema/database/mysql_queries/queries/users/user_password_resets/user_password_resets.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

Result<std::optional<PasswordResetLookupInfo>, DatabaseError> lookup_password_reset_request(
    Transactor db, std::string_view public_reset_token) {
  // The code goes through stored_credential as it did on creation, since only equal digests match.
  // A reset whose expires_at equals NOW() has already expired.
  return db.fetch_optional<PasswordResetLookupInfo>(R"(
      SELECT
        pw.token AS password_reset_token,
        pw.user_token
      FROM user_password_resets AS pw
      JOIN users AS u ON pw.user_token = u.token
      WHERE pw.public_reset_token = ?
        AND pw.expires_at > NOW()
        AND pw.current_password_version = u.password_version
        AND NOT pw.is_redeemed
        AND NOT u.is_banned
      LIMIT 1)",
                                                    stored_credential(public_reset_token));
}

}  // namespace mysql_queries
