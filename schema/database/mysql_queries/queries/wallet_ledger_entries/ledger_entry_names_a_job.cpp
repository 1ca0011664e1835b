/*
 * Tells whether a ledger entry's reference is the token of an inference job. An entry without a
 * reference joins no job and gives false. FOR UPDATE keeps the matched rows locked until the
 * caller's transaction ends.
 */
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"

namespace mysql_queries {

Result<bool, DatabaseError> ledger_entry_names_a_job(mysql::Transaction& transaction,
                                                     const WalletLedgerEntryToken& entry) {
  Transactor db(transaction);
  auto job = TRY(db.fetch_optional<uint64_t>(R"(
      SELECT jobs.id
      FROM wallet_ledger_entries AS entries
      JOIN generic_inference_jobs AS jobs ON jobs.token = entries.maybe_entity_ref
      WHERE entries.token = ?
      FOR UPDATE)",
                                             entry));
  return job.has_value();
}

}  // namespace mysql_queries
