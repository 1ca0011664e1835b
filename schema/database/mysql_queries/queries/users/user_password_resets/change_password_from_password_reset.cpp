/*
 * Completes a password reset with two updates, first of the user and then of the reset row. Both
 * run in the caller's transaction, and an error in either is returned at once, so the caller must
 * roll back on failure to keep them together.
 */
#include "schema/database/mysql_queries/queries/users/user/update/update_user.h"
#include "schema/database/mysql_queries/queries/users/user_password_resets/user_password_resets.h"

namespace mysql_queries {

// Raising password_version also ends the user's other open codes: those created for version 7 no
// longer match in lookup_password_reset_request once it is 8.
Result<void, DatabaseError> change_password_from_password_reset(mysql::Transaction& transaction,
                                                                const PasswordResetLookupInfo& reset,
                                                                std::string_view password_hash,
                                                                std::string_view ip_address) {
  Transactor db(transaction);
  // The user received the code by e-mail, so this confirms the address, too.
  TRY(update_user(db, reset.user_token, R"(
        email_confirmed = TRUE,
        email_is_synthetic = FALSE,
        is_without_password = FALSE,
        is_temporary = FALSE,
        password_hash = ?,
        ip_address_last_update = ?,
        password_version = password_version + 1)",
                  password_hash, ip_address));
  // The lookup skips redeemed rows. The row is found by its own token, not by the code that the
  // user received.
  TRY(db.execute(R"(
      UPDATE user_password_resets
      SET is_redeemed = TRUE, ip_address_redemption = ?, version = version + 1
      WHERE token = ?
      LIMIT 1)",
                 ip_address, reset.password_reset_token));
  return {};
}

}  // namespace mysql_queries
