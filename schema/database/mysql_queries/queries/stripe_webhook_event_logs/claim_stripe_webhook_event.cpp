/*
 * Makes sure that the event has a row, locks that row until the caller's transaction ends, and
 * reports how far the event has been handled.
 */
#include "schema/database/mysql_queries/queries/stripe_webhook_event_logs/stripe_webhook_event_logs.h"

namespace mysql_queries {

Result<ClaimedStripeEvent, DatabaseError> claim_stripe_webhook_event(mysql::Transaction& transaction,
                                                                     std::string_view stripe_event_id,
                                                                     std::string_view stripe_event_type,
                                                                     DateTime stripe_event_created_at) {
  // On a duplicate, assigning the id to itself changes nothing, so an earlier delivery's outcome
  // is kept. A new row starts unsettled. An insert of the same id by another open transaction
  // makes this statement wait; if that transaction rolls back, its row is gone and this one
  // inserts its own.
  TRY(Transactor(transaction)
          .execute(R"(
      INSERT INTO stripe_webhook_event_logs
      SET stripe_event_id = ?, stripe_event_type = ?, stripe_event_created_at = ?, should_ignore_retry = FALSE
      ON DUPLICATE KEY UPDATE stripe_event_id = stripe_event_id)",
                   stripe_event_id, stripe_event_type, stripe_event_created_at));
  // maybe_stripe_event_entity_id is set only once the event has been handled.
  return Transactor(transaction)
      .fetch_one<ClaimedStripeEvent>(R"(
      SELECT should_ignore_retry AS is_settled, maybe_stripe_event_entity_id IS NOT NULL AS was_handled_before
      FROM stripe_webhook_event_logs
      WHERE stripe_event_id = ?
      FOR UPDATE)",
                                     stripe_event_id);
}

}  // namespace mysql_queries
