/*
 * Spends a token by inserting it without looking it up first, so that of two simultaneous requests
 * with the same token only one can succeed.
 */
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"

#include "lib/log/log.h"
#include "lib/runtime/client.h"
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"

bool spend_idempotency_token(const mysql::Pool& mysql, std::string_view token) {
  auto inserted = mysql_queries::insert_idempotency_token(mysql, token);
  if (inserted) runtime::ignore_disconnect();
  else log_error("Error inserting idempotency token: {}", inserted.error().debug());
  return inserted.has_value();
}
