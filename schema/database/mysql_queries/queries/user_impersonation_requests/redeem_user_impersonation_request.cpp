/*
 * Finds an impersonation request by its secret and marks it as redeemed. Both functions pass the
 * secret through stored_credential(), so that the query compares it with the stored digest.
 */
#include "schema/database/mysql_queries/queries/user_impersonation_requests/user_impersonation_requests.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

Result<std::optional<UserImpersonationRequestRecord>, DatabaseError> lookup_user_impersonation_request(
    Transactor db, std::string_view presented_secret) {
  return db.fetch_optional<UserImpersonationRequestRecord>(R"(
      SELECT
        token,
        impersonated_user_token,
        impersonator_user_token,
        user_impersonation_token,
        is_redeemed,
        expires_at
      FROM user_impersonation_requests
      WHERE user_impersonation_token = ?
      LIMIT 1)",
                                                           stored_credential(presented_secret));
}

Result<bool, DatabaseError> redeem_user_impersonation_request(mysql::Transaction& transaction,
                                                              std::string_view presented_secret,
                                                              std::string_view ip_address) {
  // Tests and sets is_redeemed in one statement, so of two simultaneous calls with the same secret
  // only one changes the row. Expiry plays no part here, so check expires_at from the lookup
  // first.
  auto redeemed = TRY(Transactor(transaction)
                          .execute(R"(
      UPDATE user_impersonation_requests
      SET is_redeemed = TRUE, ip_address_redemption = ?
      WHERE user_impersonation_token = ? AND is_redeemed = FALSE)",
                                   ip_address, stored_credential(presented_secret)));
  // An unknown secret changes no row either and gives false as well.
  return redeemed.rows_affected == 1;
}

}  // namespace mysql_queries
