#include "service/plugins/billing/common/subscription_summary.h"

#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"

using mysql_queries::UpsertUserSubscription, mysql_queries::UserSubscription;
using enum StripeSubscriptionStatus;

// Allows for renewals whose payment takes a while.
static constexpr std::chrono::days subscription_grace_days(2);
// A canceled subscription gets an end this long before its cancellation. That is longer than any billing period.
static constexpr std::chrono::days backdate_termination_days(370);

Result<SubscriptionSummary> summarize_subscription(const stripe::Subscription& subscription,
                                                   const stripe::SubscriptionItem& item) {
  auto lacks = [&](std::string_view what) {
    return fail(fmt::format("Could not get {} in subscription {}", what, subscription.id));
  };
  if (!item.price) return lacks("item price");
  if (!item.price->product) return lacks("product");
  if (!item.price->recurring) return lacks("interval");

  const stripe::BillingPeriod& period = item.period.current_period_end ? item.period : subscription.period;
  if (!period.current_period_start || !period.current_period_end) return lacks("period");
  bool are_times_good = true;
  auto time = [&](std::optional<stripe::UnixTime> given) {
    auto converted = given ? stripe::to_date_time(*given) : std::nullopt;
    if (given && !converted) are_times_good = false;
    return converted;
  };
  auto start = time(subscription.start_date), anchor = time(subscription.billing_cycle_anchor);
  auto period_start = time(period.current_period_start), period_end = time(period.current_period_end);
  auto cancel_at = time(subscription.cancel_at), canceled_at = time(subscription.canceled_at);
  if (!are_times_good) return lacks("times");

  return SubscriptionSummary{.stripe_subscription_id = subscription.id,
                             .stripe_customer_id = subscription.customer.id,
                             .stripe_subscription_item_id = item.id,
                             .stripe_product_id = item.price->product->id,
                             .stripe_price_id = item.price->id,
                             .maybe_user_token = stripe::get_metadata_user_token(subscription.metadata),
                             .subscription_status = subscription.status,
                             .billing_interval = item.price->recurring->interval,
                             .subscription_start_date = *start,
                             .current_period_start = *period_start,
                             .current_period_end = *period_end,
                             .maybe_billing_cycle_anchor = anchor,
                             .maybe_cancel_at = cancel_at,
                             .maybe_canceled_at = canceled_at,
                             .cancel_at_period_end = subscription.cancel_at_period_end,
                             .is_production = subscription.livemode};
}

Result<SubscriptionSummary> subscription_summary_extractor(const stripe::Subscription& subscription) {
  const auto& items = subscription.items.items();
  if (items.size() != 1)
    return fail(fmt::format("Too many items in subscription {} : {}", subscription.id, items.size()));
  return summarize_subscription(subscription, items.front());
}

DateTime calculate_subscription_end_date(const SubscriptionSummary& summary) {
  auto status = summary.subscription_status;
  if (status == Canceled)
    return summary.maybe_canceled_at.value_or(summary.current_period_end) - backdate_termination_days;
  bool was_never_paid = status == Incomplete || status == IncompleteExpired;
  if (was_never_paid) return summary.current_period_start;
  if (summary.cancel_at_period_end) return summary.current_period_end;
  return summary.current_period_end + subscription_grace_days;
}

UpsertUserSubscription subscription_row(const SubscriptionSummary& summary, const UserToken& user,
                                        PaymentsNamespace payments_namespace, std::string_view product_slug,
                                        DateTime event_created_at) {
  return {.user_token = user.text,
          .subscription_namespace = payments_namespace,
          .subscription_product_slug = std::string(product_slug),
          .stripe_subscription_id = summary.stripe_subscription_id,
          .maybe_stripe_customer_id = summary.stripe_customer_id,
          .maybe_stripe_product_id = summary.stripe_product_id,
          .maybe_stripe_price_id = summary.stripe_price_id,
          .maybe_stripe_recurring_interval = summary.billing_interval,
          .maybe_stripe_subscription_status = summary.subscription_status,
          .maybe_stripe_is_production = summary.is_production,
          .maybe_stripe_billing_cycle_anchor = summary.maybe_billing_cycle_anchor,
          .subscription_start_at = summary.subscription_start_date,
          .current_billing_period_start_at = summary.current_period_start,
          .current_billing_period_end_at = summary.current_period_end,
          .subscription_expires_at = calculate_subscription_end_date(summary),
          .maybe_cancel_at = summary.maybe_cancel_at,
          .maybe_canceled_at = summary.maybe_canceled_at,
          .maybe_stripe_event_created_at = event_created_at};
}

std::optional<SubscriptionEvent> subscription_event_of(std::string_view event_type) {
  constexpr std::string_view start = "customer.subscription.";
  return event_type.starts_with(start) ? find_str<SubscriptionEvent>(event_type.substr(start.size())) : std::nullopt;
}

Result<std::optional<UserSubscription>, DatabaseError> lock_subscription(mysql::Transaction& transaction,
                                                                         const UpsertUserSubscription& row) {
  // The subscription's row may not exist yet, so this locks the user.
  TRY(mysql_queries::lock_user(transaction, UserToken(row.user_token)));
  return mysql_queries::get_user_subscription_by_stripe_subscription_id(transaction, row.stripe_subscription_id);
}

bool follows_later_event(const UserSubscription& stored, const UpsertUserSubscription& row, bool was_handled_before) {
  bool has_begun = stored.maybe_stripe_subscription_status != Incomplete;
  bool begins = row.maybe_stripe_subscription_status == Incomplete;
  // A subscription begins as incomplete and never becomes incomplete again, whatever the times of the events say.
  if (has_begun == begins) return begins;
  return stored.current_billing_period_start_at > row.current_billing_period_start_at ||
         stored.maybe_stripe_event_created_at > row.maybe_stripe_event_created_at ||
         (was_handled_before && stored.maybe_stripe_event_created_at == row.maybe_stripe_event_created_at);
}

Result<bool, DatabaseError> is_newer_than_stored(mysql::Transaction& transaction, const UpsertUserSubscription& row,
                                                 SubscriptionEvent event, bool was_handled_before) {
  auto stored = TRY(lock_subscription(transaction, row));
  if (!stored) return true;
  if (event == SubscriptionEvent::Created) log_info("Subscription record already exists. Skipping insert.");
  else if (stored->maybe_stripe_subscription_status == Canceled)
    log_info("Existing subscription record already in terminal state. Skipping updates.");
  // No event is later than the deletion.
  else if (event != SubscriptionEvent::Deleted && follows_later_event(*stored, row, was_handled_before))
    log_info("Existing subscription record is from a later event. Skipping updates.");
  else return true;
  return false;
}
