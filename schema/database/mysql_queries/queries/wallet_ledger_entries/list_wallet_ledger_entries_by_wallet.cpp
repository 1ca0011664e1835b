/*
 * Lists the ledger entries of one wallet, newest first by id and without a limit. The details of a
 * failed query go to the log, and the caller sees only "query error".
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"

namespace mysql_queries {

Result<std::vector<WalletLedgerEntryForModerationResult>> list_wallet_ledger_entries_by_wallet(
    Transactor db, const WalletToken& wallet) {
  auto rows = db.fetch_all<WalletLedgerEntryForModerationResult>(R"(
      SELECT
        token,
        wallet_token,
        entry_type,
        maybe_entity_ref,
        credits_delta,
        banked_credits_before,
        banked_credits_after,
        monthly_credits_before,
        monthly_credits_after,
        created_at,
        is_refunded,
        maybe_linked_refund_ledger_token
      FROM wallet_ledger_entries
      WHERE wallet_token = ?
      ORDER BY id DESC)",
                                                                 wallet);
  if (!rows) {
    log_warn("list_wallet_ledger_entries_by_wallet query error: {}", debug(rows.error()));
    return fail("query error");
  }
  // A wallet without entries gives an empty list, the same as a wallet token that doesn't exist.
  return *std::move(rows);
}

}  // namespace mysql_queries
