/*
 * Adds a ledger entry as part of the caller's transaction, so the row lasts only if the caller
 * commits. The token is generated here and returned, as the caller needs it to refer to the entry.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"

namespace mysql_queries {

Result<WalletLedgerEntryToken, DatabaseError> InsertWalletLedgerEntry::upsert_with_transaction(
    mysql::Transaction& transaction) const {
  auto token = WalletLedgerEntryToken::generate();
  // The values are bound by position and must stay in the order of the columns. A duplicate key
  // makes the insert fail.
  auto inserted = Transactor(transaction)
                      .execute(R"(
      INSERT INTO wallet_ledger_entries
      SET
        token = ?,
        wallet_token = ?,
        entry_type = ?,
        maybe_entity_ref = ?,
        credits_delta = ?,
        banked_credits_before = ?,
        banked_credits_after = ?,
        monthly_credits_before = ?,
        monthly_credits_after = ?)",
                               token, wallet_token, entry_type, maybe_entity_ref, credits_delta, banked_credits_before,
                               banked_credits_after, monthly_credits_before, monthly_credits_after);
  if (!inserted) {
    log_error("Error upserting wallet ledger entry record: {}", debug(inserted.error()));
    return fail(inserted.error());
  }
  return token;
}

}  // namespace mysql_queries
