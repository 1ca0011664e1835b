/*
 * Looks up whether a Stripe event was logged and whether its retries should be ignored. An unknown
 * id gives an empty optional, not an error.
 */
#include "schema/database/mysql_queries/queries/stripe_webhook_event_logs/stripe_webhook_event_logs.h"

namespace mysql_queries {

Result<std::optional<StripeWebhookEventLog>> get_stripe_webhook_event_log_by_id_with_connection(
    Transactor db, std::string_view stripe_event_id) {
  auto row = db.fetch_optional<StripeWebhookEventLog>(R"(
      SELECT stripe_event_id, should_ignore_retry
      FROM stripe_webhook_event_logs
      WHERE stripe_event_id = ?)",
                                                      stripe_event_id);
  // This function's error type isn't DatabaseError, so the error is passed on as text.
  if (!row) return fail("mysql query error: " + row.error().display());
  return *std::move(row);
}

}  // namespace mysql_queries
