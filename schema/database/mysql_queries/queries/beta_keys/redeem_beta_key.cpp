/*
 * Claims a beta key for a user inside the caller's transaction, so a rollback there also undoes
 * the claim.
 */
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"

namespace mysql_queries {

Result<bool, DatabaseError> redeem_beta_key(mysql::Transaction& transaction, std::string_view key_value,
                                            const UserToken& redeemer) {
  // One UPDATE both checks and claims, so of two simultaneous redeemers only one changes the row.
  // The other matches nothing and gets false, as for an unknown key.
  auto claimed = TRY(Transactor(transaction)
                         .execute(R"(
      UPDATE beta_keys
      SET maybe_redeemer_user_token = ?, maybe_redeemed_at = CURRENT_TIMESTAMP
      WHERE key_value = ? AND maybe_redeemer_user_token IS NULL AND maybe_redeemed_at IS NULL
      LIMIT 1)",
                                  redeemer, key_value));
  return claimed.rows_affected == 1;
}

}  // namespace mysql_queries
