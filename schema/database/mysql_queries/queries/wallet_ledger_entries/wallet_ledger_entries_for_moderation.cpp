/*
 * Serves the moderation reads of the ledger: `select_records` builds each SELECT from the row
 * type, the function appends its condition, and `log_query_error` reduces a failure to a generic
 * message.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

static constexpr RecordSource ledger{.table = "wallet_ledger_entries"};

// Logs the details of an error. The caller only learns that the query failed.
template <class T>
static Result<T> log_query_error(std::string_view query, Result<T, DatabaseError> rows) {
  // Moving the value out spares a copy of the whole list.
  if (rows) return *std::move(rows);
  log_warn("{} query error: {}", query, debug(rows.error()));
  return fail("query error");
}

Result<std::optional<WalletLedgerEntryForModeration>> get_wallet_ledger_entry_for_moderation(
    Transactor db, const WalletLedgerEntryToken& entry) {
  using Row = WalletLedgerEntryForModeration;
  // An unknown token gives an empty optional, not an error. The condition depends on
  // `select_records` giving the table the alias `m`.
  return log_query_error("get_wallet_ledger_entry_for_moderation",
                         db.fetch_optional<Row>(select_records<Row>(ledger) + "WHERE m.token = ? LIMIT 1", entry));
}

Result<std::vector<WalletLedgerEntryForModerationResult>> list_wallet_ledger_entries_by_wallet(
    Transactor db, const WalletToken& wallet) {
  using Row = WalletLedgerEntryForModerationResult;
  // Sorting by `id` also gives a fixed order to entries that share a `created_at`.
  return log_query_error(
      "list_wallet_ledger_entries_by_wallet",
      db.fetch_all<Row>(select_records<Row>(ledger) + "WHERE m.wallet_token = ? ORDER BY m.id DESC", wallet));
}

}  // namespace mysql_queries
