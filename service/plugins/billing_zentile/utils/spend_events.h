#pragma once
// Converts payments at Stripe to rows of user_spend_events. The caller has to add who paid, and what they got for it.
#include "api_clients/stripe_client/stripe_objects.h"
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"

mysql_queries::InsertUserSpendEvent spend_event_of(const stripe::PaymentIntent& pack_payment);
mysql_queries::InsertUserSpendEvent spend_event_of(const stripe::Invoice& subscription_invoice);

// Returns nullopt if the number doesn't fit into the column.
std::optional<uint32_t> credits_granted(std::integral auto credits) {
  return std::in_range<uint32_t>(credits) ? std::optional(static_cast<uint32_t>(credits)) : std::nullopt;
}
