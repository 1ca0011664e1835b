/*
 * Records the outcome of handling a Stripe event, whether or not the event already has a row. When
 * the event was claimed earlier in the same transaction, the row exists, and this fills it in.
 */
#include "schema/database/mysql_queries/queries/stripe_webhook_event_logs/stripe_webhook_event_logs.h"

namespace mysql_queries {

Result<void> insert_stripe_webhook_event_log(Transactor db, const InsertStripeWebhookEventLog& event) {
  // VALUES(column) is the value that the insert would have stored. Each column except the id is
  // overwritten, so an absent optional replaces an earlier value with NULL. A column added to the
  // insert must also be added to the update list, or later deliveries would keep its old value.
  auto inserted = db.execute(R"(
      INSERT INTO stripe_webhook_event_logs
      SET
        stripe_event_id = ?,
        stripe_event_type = ?,
        maybe_stripe_event_entity_id = ?,
        maybe_stripe_customer_id = ?,
        stripe_event_created_at = ?,
        stripe_is_production = ?,
        maybe_user_token = ?,
        action_was_taken = ?,
        should_ignore_retry = ?
      ON DUPLICATE KEY UPDATE
        stripe_event_type = VALUES(stripe_event_type),
        maybe_stripe_event_entity_id = VALUES(maybe_stripe_event_entity_id),
        maybe_stripe_customer_id = VALUES(maybe_stripe_customer_id),
        stripe_event_created_at = VALUES(stripe_event_created_at),
        stripe_is_production = VALUES(stripe_is_production),
        maybe_user_token = VALUES(maybe_user_token),
        action_was_taken = VALUES(action_was_taken),
        should_ignore_retry = VALUES(should_ignore_retry))",
                             event.stripe_event_id, event.stripe_event_type, event.maybe_stripe_event_entity_id,
                             event.maybe_stripe_customer_id, event.stripe_event_created_at, event.stripe_is_production,
                             event.maybe_user_token, event.action_was_taken, event.should_ignore_retry);
  if (!inserted) return fail("Error creating stripe webhook event log: " + debug(inserted.error()));
  return {};
}

}  // namespace mysql_queries
