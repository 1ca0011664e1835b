/*
 * Locks a wallet's row and reads its balances, so that a caller can compute new ones from values
 * that no other transaction changes meanwhile; a missing wallet is an error.
 */
#include "schema/database/mysql_queries/queries/wallets/wallets.h"

namespace mysql_queries {

Result<RawWalletForUpdate, SelectExactlyOneError> internal_select_wallet_balance_for_update(
    mysql::Transaction& transaction, const WalletToken& wallet) {
  return TRY(Transactor(transaction)
                 .fetch_one<RawWalletForUpdate>(R"(
      SELECT token, wallet_namespace AS namespace, owner_user_token, banked_credits, monthly_credits
      FROM wallets
      WHERE token = ?
      LIMIT 1
      FOR UPDATE)",
                                                wallet));
}

}  // namespace mysql_queries
