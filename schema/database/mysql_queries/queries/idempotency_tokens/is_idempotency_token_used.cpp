/*
 * Looks a value up without marking it as used.
 */
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"

namespace mysql_queries {

Result<bool, DatabaseError> is_idempotency_token_used(Transactor db, std::string_view idempotency_value) {
  // EXISTS gives one row with 0 or 1, so there is a row to fetch even for an unknown value.
  return db.fetch_one<bool>("SELECT EXISTS (SELECT 1 FROM idempotency_tokens WHERE idempotency_value = ?)",
                            idempotency_value);
}

}  // namespace mysql_queries
