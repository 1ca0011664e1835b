/*
 * Edits or revokes the row that a token names, where revoking sets a timestamp and keeps the row.
 */
#include "schema/database/mysql_queries/queries/api_keys/api_keys.h"

namespace mysql_queries {

// A revoked or unknown token matches no row, which still counts as success. An empty optional
// clears the description.
Result<void, DatabaseError> update_api_key(Transactor db, const ApiKeyToken& token,
                                           const std::optional<std::string>& maybe_description,
                                           std::string_view ip_address) {
  TRY(db.execute(R"(
      UPDATE api_keys
      SET maybe_description = ?, ip_address_update = ?
      WHERE token = ? AND maybe_deleted_at IS NULL
      LIMIT 1)",
                 maybe_description, ip_address, token));
  return {};
}

// The null check keeps the first revocation time when this is called again.
Result<void, DatabaseError> delete_api_key(Transactor db, const ApiKeyToken& token) {
  TRY(db.execute(R"(
      UPDATE api_keys
      SET maybe_deleted_at = NOW()
      WHERE token = ? AND maybe_deleted_at IS NULL
      LIMIT 1)",
                 token));
  return {};
}

}  // namespace mysql_queries
