/*
 * Looks up one ledger entry by its token. An unknown token is a success that holds an empty
 * optional, while a failed query is logged in detail and reaches the caller only as "query error".
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"

namespace mysql_queries {

Result<std::optional<WalletLedgerEntryForModeration>> get_wallet_ledger_entry_for_moderation(
    Transactor db, const WalletLedgerEntryToken& entry) {
  auto row = db.fetch_optional<WalletLedgerEntryForModeration>(R"(
      SELECT
        token,
        entry_type,
        maybe_entity_ref,
        credits_delta,
        banked_credits_before,
        banked_credits_after,
        monthly_credits_before,
        monthly_credits_after,
        is_refunded,
        maybe_linked_refund_ledger_token,
        created_at
      FROM wallet_ledger_entries
      WHERE token = ?
      LIMIT 1)",
                                                               entry);
  if (!row) {
    log_warn("get_wallet_ledger_entry_for_moderation query error: {}", debug(row.error()));
    return fail("query error");
  }
  // This moves out the optional, not the entry in it, so it also works if no row was found.
  return *std::move(row);
}

}  // namespace mysql_queries
