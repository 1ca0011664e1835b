/*
 * Inserts a value and leaves it to the database to refuse a duplicate.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"

namespace mysql_queries {

Result<void> insert_idempotency_token(Transactor db, std::string_view idempotency_value) {
  // There is no lookup first, because two simultaneous requests could both pass it.
  auto inserted = db.execute("INSERT INTO idempotency_tokens SET idempotency_value = ?", idempotency_value);
  if (!inserted) {
    auto message = "error inserting idempotency token: " + inserted.error().display();
    log_error("{}", message);
    return fail(message);
  }
  return {};
}

}  // namespace mysql_queries
