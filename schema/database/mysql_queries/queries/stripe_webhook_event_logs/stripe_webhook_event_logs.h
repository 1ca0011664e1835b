#pragma once
// A log of the Stripe events that were handled, so that a repeated delivery can be detected.
#include "schema/database/mysql_queries/errors.h"

namespace mysql_queries {

struct StripeWebhookEventLog {
  std::string stripe_event_id;
  bool should_ignore_retry;
};
Result<std::optional<StripeWebhookEventLog>> get_stripe_webhook_event_log_by_id_with_connection(
    Transactor db, std::string_view stripe_event_id);

struct ClaimedStripeEvent {
  bool is_settled;          // nothing is left to do
  bool was_handled_before;  // known only for events about a single entity, such as a subscription
};
// Call this first in the transaction that handles the event. If the event is delivered twice at the same time, the
// second delivery waits here until the first one's transaction has ended.
Result<ClaimedStripeEvent, DatabaseError> claim_stripe_webhook_event(mysql::Transaction& transaction,
                                                                     std::string_view stripe_event_id,
                                                                     std::string_view stripe_event_type,
                                                                     DateTime stripe_event_created_at);

struct InsertStripeWebhookEventLog {
  std::string stripe_event_id;
  std::string stripe_event_type;
  std::optional<std::string> maybe_stripe_event_entity_id;
  std::optional<std::string> maybe_stripe_customer_id;
  DateTime stripe_event_created_at;
  bool stripe_is_production;
  std::optional<std::string> maybe_user_token;
  bool action_was_taken;
  bool should_ignore_retry;  // if false, the event is handled again when it is delivered again
};
// Replaces the row of an earlier delivery.
Result<void> insert_stripe_webhook_event_log(Transactor db, const InsertStripeWebhookEventLog& event);

}  // namespace mysql_queries
