/*
 * Stores the claims of a Google sign-in as a new row, under a token that is generated here and not
 * returned.
 */
#include "schema/database/mysql_queries/queries/google_sign_in_accounts/google_sign_in_accounts.h"

namespace mysql_queries {

Result<void, DatabaseError> insert_google_sign_in_account(Transactor db, const GoogleSignInClaims& claims,
                                                          const std::optional<UserToken>& maybe_user,
                                                          std::string_view ip_address) {
  // The values are bound by position, so they must stay in the order of the columns. The address
  // is passed twice, because a new row starts with the same address for its creation and its last
  // update.
  TRY(db.execute(R"(
      INSERT INTO google_sign_in_accounts
      SET
        token = ?,
        subject = ?,
        maybe_user_token = ?,
        email_address = ?,
        is_email_verified = ?,
        maybe_locale = ?,
        maybe_name = ?,
        maybe_given_name = ?,
        maybe_family_name = ?,
        ip_address_creation = ?,
        ip_address_update = ?)",
                 GoogleSignInAccountToken::generate(), claims.subject, maybe_user, claims.email_address,
                 claims.is_email_verified, claims.maybe_locale, claims.maybe_name, claims.maybe_given_name,
                 claims.maybe_family_name, ip_address, ip_address));
  return {};
}

}  // namespace mysql_queries
