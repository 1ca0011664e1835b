#pragma once
// Subscriptions that were bought through Stripe, one row per subscription. Lookups include deleted rows unless a
// comment says otherwise.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct UpsertUserSubscription {
  std::string user_token;
  PaymentsNamespace subscription_namespace;
  std::string subscription_product_slug;
  std::string stripe_subscription_id;
  std::optional<std::string> maybe_stripe_customer_id;
  std::optional<std::string> maybe_stripe_product_id;
  std::optional<std::string> maybe_stripe_price_id;
  std::optional<StripeRecurringInterval> maybe_stripe_recurring_interval;
  std::optional<StripeSubscriptionStatus> maybe_stripe_subscription_status;
  std::optional<bool> maybe_stripe_invoice_is_paid;  // if absent, the stored value stays until a new period begins
  std::optional<bool> maybe_stripe_is_production;
  std::optional<DateTime> maybe_stripe_billing_cycle_anchor;
  DateTime subscription_start_at;
  DateTime current_billing_period_start_at;
  DateTime current_billing_period_end_at;
  DateTime subscription_expires_at;
  std::optional<DateTime> maybe_cancel_at;
  std::optional<DateTime> maybe_canceled_at;
  std::optional<DateTime> maybe_stripe_event_created_at;  // the time of the Stripe event with these values
};
// If the subscription is stored already, it keeps its token, user, customer, start and production flag.
Result<void, DatabaseError> upsert_user_subscription(Transactor db, const UpsertUserSubscription& subscription);
Result<void, DatabaseError> mark_subscription_invoice_as_paid(Transactor db, std::string_view stripe_subscription_id);

struct OwnerSubscription {
  UserSubscriptionToken token;
  UserToken user_token;
  PaymentsNamespace subscription_namespace;
  std::string subscription_product_slug;
  std::string stripe_customer_id;
  std::string stripe_product_id;
  std::string stripe_subscription_id;
  StripeSubscriptionStatus stripe_subscription_status;
  bool stripe_invoice_is_paid;
  DateTime subscription_start_at;
  DateTime subscription_expires_at;
  DateTime current_billing_period_end_at;
  std::optional<DateTime> maybe_cancel_at;
  std::optional<DateTime> maybe_canceled_at;
};
// Returns the owner's oldest subscription that has neither ended nor expired. Returns an error if that one has no
// Stripe product.
Result<std::optional<OwnerSubscription>, DatabaseError> find_subscription_for_owner_user(
    Transactor db, const UserToken& owner, PaymentsNamespace payments_namespace);

struct UserSubscription {
  std::string token;
  std::string user_token;
  std::string subscription_namespace;
  std::string subscription_product_slug;
  std::optional<std::string> maybe_stripe_subscription_id;
  std::optional<std::string> maybe_stripe_customer_id;
  std::optional<std::string> maybe_stripe_product_id;
  std::optional<StripeSubscriptionStatus> maybe_stripe_subscription_status;
  std::optional<bool> maybe_stripe_is_production;
  DateTime created_at;
  DateTime updated_at;
  DateTime subscription_start_at;
  DateTime current_billing_period_start_at;
  DateTime subscription_expires_at;
  std::optional<DateTime> maybe_stripe_event_created_at;
};
// Finds the subscription in any state.
Result<std::optional<UserSubscription>, DatabaseError> get_user_subscription_by_stripe_subscription_id(
    Transactor db, std::string_view stripe_subscription_id);

// Returns true if the owner pays for another plan in that namespace. A plan whose payment is late still counts.
Result<bool, DatabaseError> has_other_paid_subscription(Transactor db, const UserToken& owner,
                                                        PaymentsNamespace payments_namespace,
                                                        std::string_view stripe_subscription_id);

// The current month of a yearly plan of the creative tool.
struct MonthOfYearlyPlan {
  UserToken user_token;
  std::string subscription_product_slug;
  std::string stripe_subscription_id;
  std::string ledger_ref;  // identifies the month: the subscription and the day on which the month began
};
// Lists the months whose credits the ledger doesn't contain yet. The payment provides those of the first month of each
// year. Leaves out plans that have ended or whose payment is late.
Result<std::vector<MonthOfYearlyPlan>, DatabaseError> list_due_months_of_yearly_plans(Transactor db);
// Returns nullopt if nothing is due for this subscription.
Result<std::optional<MonthOfYearlyPlan>, DatabaseError> find_due_month_of_yearly_plan(
    Transactor db, std::string_view stripe_subscription_id);

struct ActiveUserSubscription {
  std::string user_token;
  PaymentsNamespace subscription_namespace;
  std::string subscription_product_slug;
  DateTime subscription_expires_at;
};
// Lists all subscriptions that have not expired, including canceled ones, oldest first.
Result<std::vector<ActiveUserSubscription>, DatabaseError> list_active_user_subscriptions(Transactor db,
                                                                                          std::string_view user_token);

struct UserSubscriptionStatusRow {
  std::optional<std::string> maybe_stripe_subscription_status;
  std::optional<std::string> maybe_stripe_recurring_interval;
  DateTime subscription_expires_at;
};
// Returns the status of the subscription that expires last, whether it is active or not.
Result<std::optional<UserSubscriptionStatusRow>, DatabaseError> get_active_subscription_status_for_user(
    Transactor db, const UserToken& user, PaymentsNamespace payments_namespace);

// The next two functions leave out deleted subscriptions.
struct UserByStripeCustomerIdResult {
  PaymentsNamespace subscription_namespace;
  std::optional<std::string> maybe_stripe_subscription_id;
  UserToken user_token;
  std::string email_address;
  std::string username;
  std::string display_name;
  static constexpr reflect::Spelling spellings[] = {{"user_token", "token"}};
};
// Returns one row per subscription, newest first.
Result<std::vector<UserByStripeCustomerIdResult>, DatabaseError> lookup_users_by_stripe_customer_id(
    Transactor db, std::string_view stripe_customer_id);

struct UserSubscriptionStripeCustomerId {
  PaymentsNamespace subscription_namespace;
  std::string stripe_customer_id;
};
Result<std::vector<UserSubscriptionStripeCustomerId>, DatabaseError> list_stripe_customer_ids_for_user_subscriptions(
    Transactor db, const UserToken& user);

}  // namespace mysql_queries
