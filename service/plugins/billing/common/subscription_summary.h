#pragma once
// Converts a subscription at Stripe to its row in user_subscriptions, and decides which event about it is the newest.
#include "api_clients/stripe_client/stripe_objects.h"
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

struct SubscriptionSummary {
  std::string stripe_subscription_id, stripe_customer_id;
  std::string stripe_subscription_item_id, stripe_product_id, stripe_price_id;
  std::optional<std::string> maybe_user_token;
  StripeSubscriptionStatus subscription_status;
  StripeRecurringInterval billing_interval;
  DateTime subscription_start_date, current_period_start, current_period_end;
  std::optional<DateTime> maybe_billing_cycle_anchor, maybe_cancel_at, maybe_canceled_at;
  bool cancel_at_period_end, is_production;
};
Result<SubscriptionSummary> summarize_subscription(const stripe::Subscription& subscription,
                                                   const stripe::SubscriptionItem& item);
// Summarizes a subscription that has exactly one item, as all those from our checkouts do.
Result<SubscriptionSummary> subscription_summary_extractor(const stripe::Subscription& subscription);

// Returns the time until which the subscriber has the plan.
DateTime calculate_subscription_end_date(const SubscriptionSummary& summary);

mysql_queries::UpsertUserSubscription subscription_row(const SubscriptionSummary& summary, const UserToken& user,
                                                       PaymentsNamespace payments_namespace,
                                                       std::string_view product_slug, DateTime event_created_at);

enum class SubscriptionEvent : uint8_t { Created, Updated, Deleted };
constexpr auto words_of(SubscriptionEvent) { return words("created", "updated", "deleted"); }
// Returns nullopt if a Stripe event of this type is not about a subscription.
std::optional<SubscriptionEvent> subscription_event_of(std::string_view event_type);

// Returns the stored row of the same subscription, if any, and locks the user. Stripe sends the events of a purchase
// all at once, so each of them waits here until the transaction of the previous one has ended.
Result<std::optional<mysql_queries::UserSubscription>, DatabaseError> lock_subscription(
    mysql::Transaction& transaction, const mysql_queries::UpsertUserSubscription& row);
// Returns whether the stored row comes from a later event than `row`. Stripe's times are whole seconds. Of two events
// in the same second, the one whose first delivery came last counts as the later one.
bool follows_later_event(const mysql_queries::UserSubscription& stored,
                         const mysql_queries::UpsertUserSubscription& row, bool was_handled_before = false);
// Returns whether `row` should replace the stored row, which may come from a later event. Locks the user, too.
Result<bool, DatabaseError> is_newer_than_stored(mysql::Transaction& transaction,
                                                 const mysql_queries::UpsertUserSubscription& row,
                                                 SubscriptionEvent event, bool was_handled_before = false);
