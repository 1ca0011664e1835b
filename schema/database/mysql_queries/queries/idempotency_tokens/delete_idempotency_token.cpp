/*
 * Removes a used value, so that it can be inserted again.
 */
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"

namespace mysql_queries {

Result<void, DatabaseError> delete_idempotency_token(Transactor db, std::string_view idempotency_value) {
  // It is not an error if the value isn't there.
  TRY(db.execute("DELETE FROM idempotency_tokens WHERE idempotency_value = ?", idempotency_value));
  return {};
}

}  // namespace mysql_queries
