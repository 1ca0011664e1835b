#include "service/plugins/billing_zentile/billing_action_fulfillment/billing_actions.h"

#include "lib/log/log.h"
#include "lib/result/match.h"
#include "schema/database/mysql_queries/queries/users/user_stripe_customer_links/user_stripe_customer_links.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "service/plugins/billing_zentile/utils/spend_events.h"

using mysql_queries::InsertUserSpendEvent, mysql_queries::UpsertUserSubscription;
using enum StripeSubscriptionStatus;

static constexpr auto zentile = PaymentsNamespace::Zentile;

static Result<void> record_spend(mysql::Transaction& transaction, InsertUserSpendEvent spend, const UserToken& user,
                                 uint64_t credits, const mysql_queries::WalletUpdateSummary& credited,
                                 const std::string& stripe_event_id) {
  spend.maybe_user_token = user;
  spend.maybe_credits_granted = credits_granted(credits);
  spend.maybe_wallet_ledger_entry_token = credited.ledger_entry_token;
  spend.maybe_stripe_event_id = stripe_event_id;
  TRY(mysql_queries::insert_user_spend_event(transaction, spend));
  return {};
}

// Locks the user's wallet and returns it. Returns nullopt if the credits of this payment were added before, because
// Stripe may send several events about one payment.
static Result<std::optional<WalletToken>> wallet_to_credit(mysql::Transaction& transaction, const UserToken& user,
                                                           const std::string& payment_id) {
  auto wallet = TRY(mysql_queries::find_or_create_primary_wallet(transaction, user, zentile));
  TRY(mysql_queries::internal_select_wallet_balance_for_update(transaction, wallet));
  if (!TRY(mysql_queries::wallet_ledger_names(transaction, wallet, payment_id))) return wallet;
  log_warn("The credits of payment {} have already been added to wallet {}. Not adding them again.", payment_id,
           wallet);
  return std::nullopt;
}

static Result<void> optionally_link_user_to_stripe_customer(mysql::Transaction& transaction, const UserToken& user,
                                                            const std::optional<stripe::Reference>& customer) {
  if (!customer || TRY(mysql_queries::find_user_stripe_customer_link(transaction, user, zentile))) return {};
  log_info("User is not already linked to a Stripe customer; linking ...");
  TRY(mysql_queries::upsert_user_stripe_customer_link(transaction, {user, zentile, customer->id}));
  return {};
}

static Result<void> complete_credits_pack_purchase(mysql::Transaction& transaction, const CreditsPackPurchase& purchase,
                                                   const std::string& stripe_event_id) {
  const auto& [user, payment, pack, quantity, email] = purchase;
  log_info("Completing credits pack purchase for user: {} ... ", user);
  auto wallet = TRY(wallet_to_credit(transaction, user, payment.id));
  if (!wallet) return {};
  uint64_t credits = quantity > UINT64_MAX / pack.purchase_credits ? UINT64_MAX : quantity * pack.purchase_credits;
  log_info("Adding {} credits to wallet: {}", credits, *wallet);
  auto credited = TRY(mysql_queries::add_durable_banked_balance_to_wallet(transaction, *wallet, credits, payment.id));
  TRY(record_spend(transaction, spend_event_of(payment), user, credits, credited, stripe_event_id));
  return optionally_link_user_to_stripe_customer(transaction, user, payment.customer);
}

static UpsertUserSubscription row_of(const SubscriptionDetails& details, const stripe::Event& event) {
  return subscription_row(details.subscription, details.user_token, zentile, to_str(details.product.slug),
                          event.created);
}

static Result<void> upsert(mysql::Transaction& transaction, const UpsertUserSubscription& row) {
  auto upserted = mysql_queries::upsert_user_subscription(transaction, row);
  if (!upserted) return fail("Error upserting subscription record: " + debug(upserted.error()));
  return {};
}

static Result<void> upsert_subscription_details(mysql::Transaction& transaction, const SubscriptionChanged& changed,
                                                const stripe::Event& event, bool was_handled_before) {
  log_info("Upserting subscription details (sub {}) for user {}", changed.change, changed.details.user_token);
  auto row = row_of(changed.details, event);
  if (!TRY(is_newer_than_stored(transaction, row, changed.change, was_handled_before))) return {};
  return upsert(transaction, row);
}

// Returns the slug of the current plan, or nullopt if the subscription has ended.
static Result<std::optional<std::string>> store_paid_subscription(mysql::Transaction& transaction,
                                                                  const SubscriptionDetails& details,
                                                                  const stripe::Event& event) {
  auto row = row_of(details, event);
  row.maybe_stripe_invoice_is_paid = true;
  // If the subscription was canceled before its payment arrived, it stays expired.
  if (row.maybe_stripe_subscription_status != Canceled)
    row.subscription_expires_at = details.subscription.current_period_end;
  auto stored = TRY(lock_subscription(transaction, row));
  if (stored && stored->maybe_stripe_subscription_status == Canceled) {
    log_warn("Existing subscription record already in terminal state...");
    return std::nullopt;
  }
  // The details may have been read from Stripe before that later event occurred.
  if (stored && follows_later_event(*stored, row)) {
    TRY(mysql_queries::mark_subscription_invoice_as_paid(transaction, row.stripe_subscription_id));
    return stored->subscription_product_slug;
  }
  TRY(upsert(transaction, row));
  return row.subscription_product_slug;
}

static Result<mysql_queries::WalletUpdateSummary> refill_monthly_credits(
    mysql::Transaction& transaction, const WalletToken& wallet, const UserToken& user,
    const std::string& stripe_subscription_id, uint64_t credits, const std::string& entity_ref,
    bool keeps_larger_balance = false) {
  log_info("Adding {} monthly credits to wallet: {}", credits, wallet);
  keeps_larger_balance |=
      TRY(mysql_queries::has_other_paid_subscription(transaction, user, zentile, stripe_subscription_id));
  return mysql_queries::refill_monthly_credits_balance_on_wallet(transaction, wallet, credits, entity_ref,
                                                                 keeps_larger_balance);
}

static Result<void> mark_subscription_as_paid(mysql::Transaction& transaction, const SubscriptionPaid& paid,
                                              const stripe::Event& event) {
  const auto& [details, paid_plan, invoice] = paid;
  const auto& user = details.user_token;
  log_info("Completing subscription paid event for user: {}", user);
  auto current_plan = TRY(store_paid_subscription(transaction, details, event));
  if (!current_plan) return {};

  auto wallet = TRY(wallet_to_credit(transaction, user, *invoice.id));
  if (!wallet) return {};
  // If the user has changed the plan since this invoice, they keep the credits of the new one.
  bool is_for_other_plan = *current_plan != to_str(paid_plan.slug);
  auto credited = TRY(refill_monthly_credits(transaction, *wallet, user, details.subscription.stripe_subscription_id,
                                             paid_plan.monthly_credits, *invoice.id, is_for_other_plan));
  auto spend = spend_event_of(invoice);
  spend.maybe_stripe_customer_id = details.subscription.stripe_customer_id;
  spend.is_production = details.subscription.is_production;
  return record_spend(transaction, std::move(spend), user, paid_plan.monthly_credits, credited, event.id);
}

Result<void> transactionally_fulfill_zentile_billing_action(mysql::Transaction& transaction,
                                                            const ZentileBillingAction& action,
                                                            const stripe::Event& event, bool was_handled_before) {
  return match(
      action,
      [&](const CreditsPackPurchase& purchase) {
        return complete_credits_pack_purchase(transaction, purchase, event.id);
      },
      [&](const SubscriptionChanged& changed) {
        return upsert_subscription_details(transaction, changed, event, was_handled_before);
      },
      [&](const SubscriptionPaid& paid) { return mark_subscription_as_paid(transaction, paid, event); });
}

static Result<void> begin_month(mysql::Transaction& transaction, const ProductCatalogue& catalogue,
                                const mysql_queries::MonthOfYearlyPlan& listed) {
  auto wallet = TRY(mysql_queries::find_or_create_primary_wallet(transaction, listed.user_token, zentile));
  TRY(mysql_queries::internal_select_wallet_balance_for_update(transaction, wallet));
  // Since the list was read, another server may have refilled the wallet, or the user may have paid for another plan.
  auto month = TRY(mysql_queries::find_due_month_of_yearly_plan(transaction, listed.stripe_subscription_id));
  if (!month) return {};
  auto plan = TRY(from_str<ZentileSubscriptionSlug>(month->subscription_product_slug));
  TRY(refill_monthly_credits(transaction, wallet, month->user_token, month->stripe_subscription_id,
                             catalogue.monthly_credits(plan), month->ledger_ref));
  return {};
}

void refill_yearly_plans(const mysql::Pool& mysql, const ProductCatalogue& catalogue) {
  auto months = mysql_queries::list_due_months_of_yearly_plans(mysql);
  if (!months) return log_error("Could not list the yearly plans that are due: {}", months.error().display());
  for (const auto& month : *months) {
    auto begun = mysql.transaction([&](auto& transaction) { return begin_month(transaction, catalogue, month); });
    if (!begun) log_error("Could not add the monthly credits {}: {}", month.ledger_ref, begun.error().debug());
  }
}
