#include "service/web/lumora_web/http_server/web_utils/idempotency.h"

#include "lib/caching/arc_ttl_sieve.h"
#include "lib/log/log.h"
#include "lib/runtime/client.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"

// By the trace id of the request that has spent it.
static const auto& spent_tokens() {
  using Tokens = ArcTtlSieve<std::string, std::string>;
  static const Tokens tokens = Tokens::with_capacity_and_ttl_duration(10'000, std::chrono::hours(1)).value();
  return tokens;
}

bool spend_idempotency_token(const mysql::Pool& mysql, std::string_view token) {
  auto inserted = mysql_queries::insert_idempotency_token(mysql, token);
  if (inserted) spent_tokens().store_copy(runtime::task_values().trace_id, std::string(token));
  else log_error("Error inserting idempotency token: {}", inserted.error().debug());
  return inserted.has_value();
}

void free_idempotency_token_if_client_has_left(const mysql::Pool& mysql) {
  if (runtime::check_client_had_his_turns()) return;
  if (auto token = spent_tokens().get_copy(runtime::task_values().trace_id))
    (void)mysql_queries::log_failure(LogLevel::Warn, "Error deleting idempotency token",
                                     mysql_queries::delete_idempotency_token(mysql, *token));
}
