#include "service/plugins/billing_zentile/billing_action_fulfillment/billing_actions.h"

#include "lib/log/log.h"
#include "lib/result/match.h"
#include "schema/database/mysql_queries/queries/users/user_stripe_customer_links/user_stripe_customer_links.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "service/plugins/billing_zentile/utils/spend_events.h"

using mysql_queries::InsertUserSpendEvent, mysql_queries::UpsertUserSubscription;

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

static Result<void> optionally_link_user_to_stripe_customer(mysql::Transaction& transaction, const UserToken& user,
                                                            const std::optional<stripe::Reference>& customer) {
  if (!customer || TRY(mysql_queries::find_user_stripe_customer_link(transaction, user, zentile))) return {};
  log_info("User is not already linked to a Stripe customer; linking ...");
  TRY(mysql_queries::upsert_user_stripe_customer_link(transaction, {user, zentile, customer->id}));
  return {};
}

static Result<void> complete_credits_pack_purchase(mysql::Transaction& transaction, const CreditsPackPurchase& purchase,
                                                   const std::string& stripe_event_id) {
  const auto& [user, payment, pack, quantity] = purchase;
  log_info("Completing credits pack purchase for user: {} ... ", user);
  auto wallet = TRY(mysql_queries::find_or_create_primary_wallet(transaction, user, zentile));
  uint64_t credits = quantity > UINT64_MAX / pack.purchase_credits ? UINT64_MAX : quantity * pack.purchase_credits;
  log_info("Adding {} credits to wallet: {}", credits, wallet);
  auto credited = TRY(mysql_queries::add_durable_banked_balance_to_wallet(transaction, wallet, credits, payment.id));
  TRY(record_spend(transaction, spend_event_of(payment), user, credits, credited, stripe_event_id));
  return optionally_link_user_to_stripe_customer(transaction, user, payment.customer);
}

static UpsertUserSubscription row_of(const SubscriptionDetails& details) {
  return subscription_row(details.subscription, details.user_token, zentile, to_str(details.product.slug));
}

static Result<void> upsert(mysql::Transaction& transaction, const UpsertUserSubscription& row) {
  auto upserted = mysql_queries::upsert_user_subscription(transaction, row);
  if (!upserted) return fail("Error upserting subscription record: " + debug(upserted.error()));
  return {};
}

static Result<void> upsert_subscription_details(mysql::Transaction& transaction, const SubscriptionChanged& changed) {
  log_info("Upserting subscription details (sub {}) for user {}", changed.change, changed.details.user_token);
  auto row = row_of(changed.details);
  if (!TRY(is_news(transaction, row, changed.change))) return {};
  return upsert(transaction, row);
}

static Result<void> mark_subscription_as_paid(mysql::Transaction& transaction, const SubscriptionPaid& paid,
                                              const std::string& stripe_event_id) {
  const auto& [user, subscription, plan] = paid.details;
  log_info("Completing subscription paid event for user: {}", user);
  auto row = row_of(paid.details);
  row.maybe_stripe_invoice_is_paid = true;
  row.subscription_expires_at = subscription.current_period_end;
  auto stored = TRY(lock_subscription(transaction, row));
  if (stored && stored->maybe_stripe_subscription_status == StripeSubscriptionStatus::Canceled) {
    log_warn("Existing subscription record already in terminal state...");
    return {};
  }
  TRY(upsert(transaction, row));

  auto wallet = TRY(mysql_queries::find_or_create_primary_wallet(transaction, user, zentile));
  log_info("Adding {} monthly credits to wallet: {}", plan.monthly_credits, wallet);
  auto credited = TRY(mysql_queries::refill_monthly_credits_balance_on_wallet(transaction, wallet, plan.monthly_credits,
                                                                              paid.invoice.id));
  auto spend = spend_event_of(paid.invoice);
  spend.maybe_stripe_customer_id = subscription.stripe_customer_id;
  spend.is_production = subscription.is_production;
  return record_spend(transaction, std::move(spend), user, plan.monthly_credits, credited, stripe_event_id);
}

Result<void> transactionally_fulfill_zentile_billing_action(mysql::Transaction& transaction,
                                                            const ZentileBillingAction& action,
                                                            const std::string& stripe_event_id) {
  return match(
      action,
      [&](const CreditsPackPurchase& purchase) {
        return complete_credits_pack_purchase(transaction, purchase, stripe_event_id);
      },
      [&](const SubscriptionChanged& changed) { return upsert_subscription_details(transaction, changed); },
      [&](const SubscriptionPaid& paid) { return mark_subscription_as_paid(transaction, paid, stripe_event_id); });
}
