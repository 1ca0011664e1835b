/*
 * Checks with a one-row lookup whether a wallet's own ledger names `entity_ref`; the same
 * reference in another wallet's ledger doesn't count.
 */
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"

namespace mysql_queries {

Result<bool, DatabaseError> wallet_ledger_names(Transactor db, const WalletToken& wallet, std::string_view entity_ref) {
  auto entry = TRY(db.fetch_optional<uint64_t>(R"(
      SELECT id
      FROM wallet_ledger_entries
      WHERE maybe_entity_ref = ? AND wallet_token = ?
      LIMIT 1)",
                                               entity_ref, wallet));
  return entry.has_value();
}

}  // namespace mysql_queries
