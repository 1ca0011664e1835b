/*
 * Looks up the oldest wallet of a user in one namespace, as a record with balances or as a bare
 * token, and returns an empty optional if there is none.
 */
#include "schema/database/mysql_queries/queries/wallets/wallets.h"

namespace mysql_queries {

Result<std::optional<PrimaryWalletRecord>, SelectOptionalRecordError> find_primary_wallet_for_owner(
    Transactor db, const UserToken& owner, PaymentsNamespace payments_namespace) {
  return TRY(db.fetch_optional<PrimaryWalletRecord>(R"(
      SELECT token, wallet_namespace AS namespace, banked_credits, monthly_credits
      FROM wallets
      WHERE owner_user_token = ? AND wallet_namespace = ?
      ORDER BY id ASC
      LIMIT 1)",
                                                    owner, payments_namespace));
}

// Filter and order must match those of `find_primary_wallet_for_owner`, or the two could name
// different wallets.
Result<std::optional<WalletToken>, DatabaseError> find_primary_wallet_token_for_owner(
    Transactor db, const UserToken& owner, PaymentsNamespace payments_namespace) {
  return db.fetch_optional<WalletToken>(R"(
      SELECT token
      FROM wallets
      WHERE owner_user_token = ? AND wallet_namespace = ?
      ORDER BY id ASC
      LIMIT 1)",
                                        owner, payments_namespace);
}

}  // namespace mysql_queries
