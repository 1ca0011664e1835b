#include "service/plugins/billing/stripe/webhook.h"

#include "lib/log/log.h"
#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "service/plugins/billing/common/subscription_summary.h"

using mysql_queries::UpsertUserSubscription;

// clang-format off
static constexpr auto object_kinds = words(
    "account", "capability", "application", "application_fee", "fee_refund", "balance", "bank_account",
    "billing_portal.configuration", "card", "charge", "checkout.session", "coupon", "customer", "discount", "dispute",
    "file", "invoice", "invoiceitem", "issuing.authorization", "issuing.card", "issuing.cardholder", "issuing.dispute",
    "issuing.transaction", "mandate", "payment_intent", "payment_link", "payment_method", "payout", "person", "plan",
    "price", "product", "promotion_code", "quote", "refund", "review", "setup_intent", "subscription",
    "subscription_schedule", "tax_id", "tax_rate", "test_helpers.test_clock", "topup", "transfer");
// clang-format on

// For these types, the event log also contains the user and the object. Each type begins with the kind of its object.
static constexpr auto recorded_types =
    words("charge.succeeded", "checkout.session.completed", "customer.created", "customer.updated", "customer.deleted",
          "invoice.payment_succeeded", "invoice.payment_failed", "invoice.updated", "payment_intent.succeeded");
static constexpr auto passed_over_types = words("invoice.created", "invoice.paid");

static bool is_among(std::span<const std::string_view> list, std::string_view word) {
  return std::ranges::find(list, word) != list.end();
}

// Event types begin with the kind of object that they are about.
static bool is_known_type(std::string_view type) {
  return std::ranges::any_of(object_kinds, [&](auto kind) { return type.starts_with(kind.substr(0, kind.find('.'))); });
}

// Stores the customer for whom the portal opens. A user who already pays may try to pay again as another customer, so
// an incomplete subscription doesn't replace the stored customer.
static Result<void, DatabaseError> store_customer(mysql::Transaction& transaction, const UpsertUserSubscription& row) {
  using enum StripeSubscriptionStatus;
  auto status = row.maybe_stripe_subscription_status;
  if (status == IncompleteExpired) return {};
  auto store = status == Incomplete ? mysql_queries::set_stripe_customer_id_of_user_without_one
                                    : mysql_queries::update_user_record_with_new_stripe_customer_id;
  return store(transaction, UserToken(row.user_token), row.maybe_stripe_customer_id);
}

// Returns whether anything was stored. The subscription and the customer id are stored together, because a subscriber
// without a customer id couldn't cancel.
static Result<bool, DatabaseError> store_subscription(mysql::Transaction& transaction,
                                                      const UpsertUserSubscription& row, SubscriptionEvent change) {
  if (!TRY(is_newer_than_stored(transaction, row, change))) return false;
  bool is_update = change == SubscriptionEvent::Updated;
  if (is_update) log_info("Upserting subscription");
  TRY(mysql_queries::upsert_user_subscription(transaction, row));
  if (change == SubscriptionEvent::Deleted) return true;
  if (is_update) log_info("Updating user record with stripe customer ID");
  TRY(store_customer(transaction, row));
  return true;
}

static Result<StripeEventOutcome, StripeWebhookError> handle_subscription_event(
    const mysql::Pool& mysql, const InternalSubscriptionProductLookup& find_plan, const stripe::Event& event,
    SubscriptionEvent change) {
  auto subscription = TRY(object_of<stripe::Subscription>(event));
  log_error("SUBSCRIPTION EVENT USER TOKEN: {}", debug(stripe::get_metadata_user_token(subscription.metadata)));
  auto summary = subscription_summary_extractor(subscription);
  if (!summary)
    return fail_delivery(
        fmt::format("Error extracting subscription from '{}' payload: {}", event.type, summary.error().debug()));
  StripeEventOutcome outcome{.maybe_user_token = summary->maybe_user_token,
                             .maybe_event_entity_id = summary->stripe_subscription_id,
                             .maybe_stripe_customer_id = summary->stripe_customer_id,
                             .should_ignore_retry = true};
  if (!summary->maybe_user_token) return outcome;

  auto row = subscription_row(*summary, UserToken(*summary->maybe_user_token), PaymentsNamespace::Murmela,
                              find_plan(summary->stripe_product_id).value_or("unknown"), event.created);
  row.maybe_stripe_billing_cycle_anchor = std::nullopt;
  auto stored =
      mysql.transaction([&](mysql::Transaction& transaction) { return store_subscription(transaction, row, change); });
  if (!stored) return fail_delivery("Mysql error: " + debug(stored.error()));
  outcome.action_was_taken = *stored;
  return outcome;
}

static Result<StripeEventOutcome, StripeWebhookError> record_only(const stripe::Event& event) {
  auto object = TRY(object_of<stripe::AnyObject>(event));
  return StripeEventOutcome{
      .maybe_user_token = stripe::get_metadata_user_token(object.metadata),
      .maybe_event_entity_id = object.id,
      .maybe_stripe_customer_id = event.object_kind == "customer" ? object.id : stripe::id_of(object.customer)};
}

// Ignores events whose object is not of the kind that their type names.
static Result<StripeEventOutcome, StripeWebhookError> dispatch(const mysql::Pool& mysql,
                                                               const InternalSubscriptionProductLookup& find_plan,
                                                               const stripe::Event& event, std::string_view sent_type) {
  if (auto change = subscription_event_of(event.type)) {
    if (event.object_kind == "subscription") return handle_subscription_event(mysql, find_plan, event, *change);
  } else if (is_among(recorded_types, event.type)) {
    if (event.type.starts_with(event.object_kind + ".")) return record_only(event);
  } else if (!is_among(passed_over_types, event.type)) {
    log_warn("Unhandled Stripe webhook event type: {} ({})", event.type, sent_type);
  }
  return StripeEventOutcome{};
}

Result<void, StripeWebhookError> handle_stripe_webhook(const StripeConfig& config, const mysql::Pool& mysql,
                                                       const InternalSubscriptionProductLookup& find_plan,
                                                       const http::Request& request, std::string_view body) {
  WebhookGate gate{.addresses = config.webhook_addresses,
                   .admits_localhost = true,
                   .signing_secret = config.secret_webhook_signing_key};
  auto event = TRY(receive_event(gate, request, body));
  if (!is_among(object_kinds, event.object_kind))
    return refuse_event(Error(fmt::format("BadParse(unknown object {})", quoted_text(event.object_kind))));
  auto sent_type = event.type;
  if (!is_known_type(sent_type)) event.type = "Unknown";
  log_info("Stripe webhook event type: {} ({}); is production: {}, created at: {}, pending events to be handled: {}",
           event.type, sent_type, event.livemode, format_rfc3339(event.created), event.pending_webhooks);

  auto settled = is_settled(mysql, event);
  if (!settled)
    return fail_delivery(
        fmt::format("Could not query previous event by ID ({}): {}", event.id, settled.error().debug()));
  if (*settled) {
    log_warn("Stripe is replying event with ID={}. Ignoring it since we have previously handled it.", event.id);
    return {};
  }

  auto logged = log_event(mysql, event, TRY(dispatch(mysql, find_plan, event, sent_type)));
  if (!logged) return fail_delivery("Could not insert Stripe webhook event log: " + logged.error().debug());
  return {};
}
