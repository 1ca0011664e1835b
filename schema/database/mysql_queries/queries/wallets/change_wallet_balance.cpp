/*
 * Stores new balances and the ledger entry that explains them, in the caller's transaction. The
 * UPDATE runs first, then the entry is inserted, and its token is returned with the balances
 * before and after. The old balances come from the row that the caller locked and aren't read
 * again.
 */
#include "schema/database/mysql_queries/queries/wallets/change_wallet_balance.h"

#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"

namespace mysql_queries {

Result<WalletUpdateSummary, DatabaseError> change_wallet_balance(mysql::Transaction& transaction,
                                                                 const RawWalletForUpdate& wallet,
                                                                 WalletBalanceChange change) {
  // These are absolute values, so the row must have stayed locked since it was read. Otherwise two
  // charges of 30 that both read 100 would both write 70, and one would be lost.
  TRY(Transactor(transaction)
          .execute(R"(
      UPDATE wallets
      SET banked_credits = ?, monthly_credits = ?, version = version + 1
      WHERE token = ?
      LIMIT 1)",
                   change.banked_credits_after, change.monthly_credits_after, wallet.token));
  InsertWalletLedgerEntry entry{
      .wallet_token = wallet.token,
      .entry_type = change.entry_type,
      .maybe_entity_ref = std::move(change.maybe_entity_ref),
      .credits_delta = change.credits_delta,
      .banked_credits_before = wallet.banked_credits,
      .banked_credits_after = change.banked_credits_after,
      .monthly_credits_before = wallet.monthly_credits,
      .monthly_credits_after = change.monthly_credits_after,
  };
  // If this fails, the UPDATE is already done, so the transaction must be rolled back.
  auto ledger_entry_token = TRY(entry.upsert_with_transaction(transaction));
  return WalletUpdateSummary{
      .wallet_token = wallet.token,
      .banked_credits_before = wallet.banked_credits,
      .banked_credits_after = change.banked_credits_after,
      .monthly_credits_before = wallet.monthly_credits,
      .monthly_credits_after = change.monthly_credits_after,
      .ledger_entry_token = std::move(ledger_entry_token),
  };
}

}  // namespace mysql_queries
