/*
 * Overwrites the profile data of the account with the given subject, and counts up the version of
 * its row.
 */
#include "schema/database/mysql_queries/queries/google_sign_in_accounts/google_sign_in_accounts.h"

namespace mysql_queries {

Result<void, DatabaseError> update_google_sign_in_account(Transactor db, const GoogleSignInClaims& claims,
                                                          std::string_view ip_address) {
  // The linked user and the creation address stay as they are. If no row has this subject, nothing
  // changes and the call still succeeds.
  TRY(db.execute(R"(
      UPDATE google_sign_in_accounts
      SET
        email_address = ?,
        is_email_verified = ?,
        maybe_locale = ?,
        maybe_name = ?,
        maybe_given_name = ?,
        maybe_family_name = ?,
        ip_address_update = ?,
        version = version + 1
      WHERE subject = ?)",
                 claims.email_address, claims.is_email_verified, claims.maybe_locale, claims.maybe_name,
                 claims.maybe_given_name, claims.maybe_family_name, ip_address, claims.subject));
  return {};
}

}  // namespace mysql_queries
