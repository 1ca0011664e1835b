#pragma once
// A subscription at Stripe, and the row of user_subscriptions that follows it.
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
// Of one with exactly one item, as the checkouts sell them.
Result<SubscriptionSummary> subscription_summary_extractor(const stripe::Subscription& subscription);

// Until when the subscriber has the plan.
DateTime calculate_subscription_end_date(const SubscriptionSummary& summary);

mysql_queries::UpsertUserSubscription subscription_row(const SubscriptionSummary& summary, const UserToken& user,
                                                       PaymentsNamespace payments_namespace,
                                                       std::string_view product_slug, DateTime event_created_at);

enum class SubscriptionEvent : uint8_t { Created, Updated, Deleted };
constexpr auto words_of(SubscriptionEvent) { return words("created", "updated", "deleted"); }
// By the type of a Stripe event; none for those about other things.
std::optional<SubscriptionEvent> subscription_event_of(std::string_view event_type);

// What is stored in place of the row. Stripe sends the events of a purchase all at once, so each waits here until the
// one before has ended its transaction.
Result<std::optional<mysql_queries::UserSubscription>, DatabaseError> lock_subscription(
    mysql::Transaction& transaction, const mysql_queries::UpsertUserSubscription& row);
// Whether the stored row is newer than the one that an event brings. Stripe's times are whole seconds: of two events of
// the same second, the one that comes last for the first time counts.
bool follows_later_event(const mysql_queries::UserSubscription& stored,
                         const mysql_queries::UpsertUserSubscription& row, bool was_handled_before = false);
// Locks as well. Events come in any order: false when what is stored is newer than the row that this one brings.
Result<bool, DatabaseError> is_newer_than_stored(mysql::Transaction& transaction,
                                                 const mysql_queries::UpsertUserSubscription& row,
                                                 SubscriptionEvent event, bool was_handled_before = false);
