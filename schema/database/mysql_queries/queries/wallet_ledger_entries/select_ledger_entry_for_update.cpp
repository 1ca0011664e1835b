/*
 * Reads and locks the one ledger entry that a refund is about, with `entry_type` as plain text so
 * that the caller can report a type it doesn't know.
 */
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"

namespace mysql_queries {

Result<RawLedgerEntryForUpdate, DatabaseError> select_ledger_entry_for_update(mysql::Transaction& transaction,
                                                                              const WalletLedgerEntryToken& entry) {
  // Without a matching row, `fetch_one` returns an error that `is_not_found()` recognises.
  return Transactor(transaction)
      .fetch_one<RawLedgerEntryForUpdate>(R"(
      SELECT
        wallet_token,
        entry_type,
        is_refunded,
        credits_delta,
        banked_credits_before,
        banked_credits_after,
        monthly_credits_before,
        monthly_credits_after
      FROM wallet_ledger_entries
      WHERE token = ?
      LIMIT 1
      FOR UPDATE)",
                                          entry);
}

}  // namespace mysql_queries
