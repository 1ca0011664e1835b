/*
 * Updates single columns of a beta key found by its token. The number of changed rows isn't
 * checked, so an unknown token gives success.
 */
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"

namespace mysql_queries {

// An empty optional stores NULL and so removes the notes.
Result<void, DatabaseError> set_beta_key_notes(Transactor db, const BetaKeyToken& key,
                                               const std::optional<std::string>& maybe_notes) {
  TRY(db.execute("UPDATE beta_keys SET maybe_notes = ? WHERE token = ? LIMIT 1", maybe_notes, key));
  return {};
}

Result<void, DatabaseError> set_beta_key_is_distributed(Transactor db, const BetaKeyToken& key, bool is_distributed) {
  TRY(db.execute("UPDATE beta_keys SET is_distributed = ? WHERE token = ? LIMIT 1", is_distributed, key));
  return {};
}

}  // namespace mysql_queries
