#pragma once
// Payments, refunds and chargebacks. There is one row per payment, however often it is reported. Amounts are in US
// cents.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct InsertUserSpendEvent {
  PaymentsNamespace payments_namespace;
  std::optional<UserToken> maybe_user_token;
  PaymentEventType event_type;
  int64_t amount_usd_cents;  // negative if the user got money back
  std::optional<uint32_t> maybe_credits_granted;
  std::optional<UserSubscriptionToken> maybe_user_subscription_token;
  std::optional<WalletLedgerEntryToken> maybe_wallet_ledger_entry_token;
  PaymentSource payment_source;
  std::optional<std::string> source_object_id;  // identifies the payment, together with payment_source
  std::optional<std::string> maybe_stripe_customer_id;
  std::optional<std::string> maybe_stripe_invoice_id;
  std::optional<std::string> maybe_stripe_payment_intent_id;
  std::optional<std::string> maybe_stripe_charge_id;
  std::optional<std::string> maybe_stripe_event_id;
  bool is_production;
  DateTime payment_occurred_at;
};
// Does nothing if the payment is stored already. That is not an error.
Result<mysql::Outcome, DatabaseError> insert_user_spend_event(Transactor db, const InsertUserSpendEvent& event);

struct TopSpenderForWindow {
  UserToken user_token;
  std::string username;
  std::string display_name;
  std::string email_gravatar_hash;
  uint64_t gross_spend_usd_cents;
  uint64_t refund_usd_cents;
  int64_t net_spend_usd_cents;
  uint64_t payment_count;
  uint64_t credits_granted;
};
// Lists the users with the highest net spend since the start of the window first. Counts real payments only.
Result<std::vector<TopSpenderForWindow>, DatabaseError> list_top_spenders_for_window(
    Transactor db, DateTime window_start, std::optional<std::string_view> maybe_namespace, int64_t limit,
    int64_t offset);

struct UserSpendEventListItem {
  UserSpendEventToken token;
  std::string payments_namespace;
  std::optional<UserToken> maybe_user_token;
  std::optional<std::string> maybe_username;
  std::optional<std::string> maybe_display_name;
  std::optional<std::string> maybe_email_gravatar_hash;
  std::string event_type;
  int64_t amount_usd_cents;
  std::optional<uint32_t> maybe_credits_granted;
  std::string payment_source;
  std::optional<std::string> maybe_source_object_id;
  std::optional<std::string> maybe_stripe_invoice_id;
  std::optional<std::string> maybe_stripe_payment_intent_id;
  std::optional<std::string> maybe_stripe_charge_id;
  std::optional<std::string> maybe_stripe_customer_id;
  bool is_production;
  DateTime payment_occurred_at;
  DateTime created_at;
};
// Lists the newest payments first, including test payments.
Result<std::vector<UserSpendEventListItem>, DatabaseError> list_user_spend_events_for_moderation(
    Transactor db, std::optional<std::string_view> maybe_namespace, int64_t limit, int64_t offset);

// ---- for the summaries: real payments of known users only ----

Result<std::vector<PaymentsNamespace>, DatabaseError> list_payments_namespaces_with_spend_activity(Transactor db);
// Lists users in the order of their tokens, starting after the given one. Pass an empty token to start with the first
// user.
Result<std::vector<UserToken>, DatabaseError> list_user_tokens_with_spend_activity(Transactor db,
                                                                                   PaymentsNamespace payments_namespace,
                                                                                   const UserToken& after,
                                                                                   int64_t limit);

struct UserSpendEventRow {
  DateTime payment_occurred_at;
  int64_t amount_usd_cents;
  PaymentEventType event_type;
};
// Lists all of the user's events in the namespace, oldest first.
Result<std::vector<UserSpendEventRow>, DatabaseError> list_user_spend_events_for_user(
    Transactor db, const UserToken& user, PaymentsNamespace payments_namespace);

}  // namespace mysql_queries
