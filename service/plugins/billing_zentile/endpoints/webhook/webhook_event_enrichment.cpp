/*
 * Turns a Stripe event into a summary for the event log and, where one is due, a billing action.
 * The type of the event selects the path: payment intents lead to packs, paid invoices to plan
 * payments, and subscription events to changes of a plan. Having no action is a normal, successful
 * result, while an error means that the event can't be processed. A plan payment raises both an
 * invoice and a payment intent event, so the pack path has to leave it alone, or it would count
 * twice.
 */
#include "service/plugins/billing_zentile/endpoints/webhook/webhook_event_enrichment.h"

#include "lib/log/log.h"
#include "service/plugins/billing_zentile/stripe_requests/stripe_lookups.h"

using Enrichment = Result<EnrichedWebhookEvent, StripeWebhookError>;

// Some of these report a payment that a handled event covers as well: `invoice.payment_succeeded`
// accompanies `invoice.paid`, and `charge.succeeded` accompanies `payment_intent.succeeded`. They
// have event ids of their own, so a check by event id wouldn't notice the repetition.
static constexpr auto unwanted_types =
    words("charge.succeeded", "charge.updated", "checkout.session.completed", "customer.created", "customer.deleted",
          "customer.updated", "invoice.created", "invoice.finalized", "invoice.payment_succeeded", "invoice.updated",
          "payment_intent.created", "payment_method.attached");

// ---- Credit packs ----

static std::unexpected<StripeWebhookError> fail_purchase_lookup(const stripe::PaymentIntent& payment,
                                                                const Error& why) {
  log_error("Error looking up purchase from payment intent {}: {}", payment.id, why.debug());
  return fail(StripeWebhookError::server_error("error looking up purchase"));
}

static Result<std::optional<ZentileBillingAction>, StripeWebhookError> find_pack_purchase(
    const ZentileStripeConfig& config, const stripe::PaymentIntent& payment, const UserToken& user) {
  if (!payment.has_succeeded()) {
    log_info("payment_intent.success - is not successful !?");
    return std::nullopt;
  }
  log_info("Payment intent succeeded. Looking up payment...");
  auto purchase = stripe_lookup_purchase_from_payment_intent_success(config.client, payment.id);
  if (!purchase) return fail_purchase_lookup(payment, purchase.error());
  // This payment belongs to an invoice, so `invoice_paid_extractor` deals with it. Going on would
  // treat the payment of a plan as a purchase of credits.
  if (purchase->has_invoice) {
    log_info("payment_intent.success - has an invoice (eg. subscription) - letting another webhook handler take this.");
    return std::nullopt;
  }
  const auto* product = config.catalogue.find_product(purchase->stripe_product_id);
  // The customer has paid at this point, so a product that the catalogue doesn't know is an error
  // and not an event to skip.
  if (!product) {
    log_error("Could not find product for ID: {}", purchase->stripe_product_id);
    return fail(StripeWebhookError::server_error("unknown product"));
  }
  const auto* pack = std::get_if<CreditsPack>(product);
  if (!pack) {
    log_info("Do not handle subscriptions as one-off payments: {}", purchase->stripe_product_id);
    return std::nullopt;
  }
  log_info("Payment intent is a wallet credits purchase.");
  // The pack holds the credits of a single pack, and the quantity is passed on beside it. Three
  // packs of `Zentile2500` give 2500 credits and a quantity of 3, not 7500.
  return CreditsPackPurchase{user, payment, *pack, purchase->quantity, purchase->maybe_email};
}

// Payments of plans have no user token. Their credits come from the events about their invoices.
static Result<void, StripeWebhookError> refuse_pack_without_user(const ZentileStripeConfig& config,
                                                                 const stripe::PaymentIntent& payment) {
  log_warn("No user token found in `payment_intent.success` metadata. Cannot proceed.");
  // The payload doesn't show whether the missing token is normal, so Stripe is asked. Only a pack
  // is refused, since there is no account to credit; a plan's payment continues without an action.
  auto is_pack = stripe_lookup_is_pack_payment(config.client, payment.id);
  if (!is_pack) return fail_purchase_lookup(payment, is_pack.error());
  if (*is_pack) return fail(StripeWebhookError::bad_request("no user token in payment_intent.success"));
  return {};
}

static Enrichment payment_intent_succeeded_extractor(const ZentileStripeConfig& config, const stripe::Event& event) {
  auto payment = TRY(object_of<stripe::PaymentIntent>(event));
  log_info("Event {}, data: {}", descriptor_of(event), json::write(payment));
  auto user_token = stripe::get_metadata_user_token(payment.metadata);
  std::optional<ZentileBillingAction> action;
  if (user_token) action = TRY(find_pack_purchase(config, payment, UserToken(*user_token)));
  else TRY(refuse_pack_without_user(config, payment));
  // The summary is filled in even without an action, so the log can still show which payment and
  // customer the event was about.
  StripeEventOutcome summary{.maybe_user_token = user_token,
                             .maybe_event_entity_id = payment.id,
                             .maybe_stripe_customer_id = stripe::id_of(payment.customer),
                             .should_ignore_retry = true};
  return EnrichedWebhookEvent{std::move(summary), std::move(action)};
}

// ---- Plans ----

static Result<UserToken, StripeWebhookError> subscriber_of(const SubscriptionSummary& subscription,
                                                           std::string refusal) {
  // The token in the subscription's metadata is what ties it to an account here. The caller
  // provides the text of the refusal, which tells the two kinds of events apart.
  if (subscription.maybe_user_token) return UserToken(*subscription.maybe_user_token);
  log_warn("No user token found in subscription metadata. Cannot proceed.");
  return fail(StripeWebhookError::bad_request(std::move(refusal)));
}

static Result<SubscriptionPlan, StripeWebhookError> plan_of(const ZentileStripeConfig& config,
                                                            const SubscriptionSummary& subscription) {
  const auto* product = config.catalogue.find_product(subscription.stripe_product_id);
  if (!product) {
    log_error("No matching product for stripe product ID: {}", subscription.stripe_product_id);
    return fail(StripeWebhookError::bad_request("no matching product"));
  }
  if (const auto* pack = std::get_if<CreditsPack>(product)) {
    log_error("Received a non-subscription credits pack product ({}). This should not happen.", pack->slug);
    return fail(StripeWebhookError::bad_request("wrong product type"));
  }
  // The variant has two alternatives and a pack has been ruled out, so `std::get` can't throw
  // here.
  return std::get<SubscriptionPlan>(*product);
}

// Returns whether the invoice is for a change of plan within the billing period. The credits of the new plan are then
// added at the next renewal. A change that begins a new period, such as the one to yearly billing, counts as a renewal
// itself.
static bool is_within_period(const stripe::Invoice& invoice, const SubscriptionSummary& subscription) {
  // First payments and regular renewals have other billing reasons, so they are never skipped as
  // changes within a period.
  if (invoice.billing_reason != "subscription_update") return false;
  constexpr std::chrono::minutes longest_delay(5);
  // The time decides only if the invoice can't tell by itself. With a period that starts at 12:00,
  // an invoice created at 12:01 is before 12:05 and so begins the period. One created ten days
  // later doesn't, and is skipped. The five minutes allow for an invoice that is created shortly
  // after the period starts.
  bool begins_period = subscription.current_period_start + longest_delay > stripe::to_date_time_or_now(invoice.created);
  return !invoice.pays_for_whole_period().value_or(begins_period);
}

// Returns the plan that the invoice is for. If none of its lines names one, returns the current plan. These differ if
// the customer changed the plan before the payment arrived.
static SubscriptionPlan paid_plan_of(const ZentileStripeConfig& config, const stripe::Invoice& invoice,
                                     const SubscriptionPlan& current) {
  // For example, a renewal of `ZentilePro` is paid, and the customer moves to `ZentileMax` before
  // the event is handled. The subscription now names `ZentileMax` with 6600 credits, but the line
  // still names `ZentilePro` with 3750, and that plan is returned.
  for (const auto& line : invoice.lines.value.items()) {
    // Lines for a part of the period are adjustments after a change and may name the plan that was
    // left, so they don't decide.
    if (!line.is_for_whole_period()) continue;
    const auto* product = config.catalogue.find_product(line.product_id().value_or(""));
    // `std::get_if` returns null for a null pointer, so an unknown product is passed over in the
    // same way as a pack.
    if (const auto* plan = std::get_if<SubscriptionPlan>(product)) return *plan;
  }
  return current;
}

static Result<std::optional<ZentileBillingAction>, StripeWebhookError> find_subscription_payment(
    const ZentileStripeConfig& config, const stripe::Event& event, stripe::Invoice invoice) {
  if (invoice.status != "paid") {
    log_info("{} : invoice is not paid...", descriptor_of(event));
    return std::nullopt;
  }
  auto subscription_id = stripe::id_of(invoice.subscription_details().subscription);
  if (!subscription_id) {
    log_info("{} : invoice is not for a subscription; skipping ...", descriptor_of(event));
    return std::nullopt;
  }
  log_info("Calling Stripe to look up subscription info...");
  auto subscription = TRY(stripe_lookup_subscription_from_subscription_id(config.client, *subscription_id));
  // This is checked before the user and the plan are read, so an invoice that is skipped anyway
  // can't fail for lack of either.
  if (is_within_period(invoice, subscription)) {
    log_warn("Skipping likely invoice proration.");
    return std::nullopt;
  }
  auto user = TRY(subscriber_of(subscription, "no user token in subscription metadata"));
  auto plan = TRY(plan_of(config, subscription));
  auto paid_plan = paid_plan_of(config, invoice, plan);
  // `purchase_of` in the webhook handler reads the id without a check. The id of the event is a
  // usable substitute because it stays the same when Stripe repeats the delivery.
  if (!invoice.id) invoice.id = event.id;
  log_info("{} : invoice paid is for subscription.", descriptor_of(event));
  // Both plans are passed on: the details hold the current one, and `paid_plan` the one that this
  // invoice paid for.
  return SubscriptionPaid{{user, subscription, plan}, paid_plan, std::move(invoice)};
}

static Enrichment invoice_paid_extractor(const ZentileStripeConfig& config, const stripe::Event& event) {
  auto invoice = TRY(object_of<stripe::Invoice>(event));
  log_info("Event: {}, data: {}", descriptor_of(event), json::write(invoice));
  // The invoice is passed by value, so an id filled in there appears in the action and not in this
  // copy.
  auto action = TRY(find_subscription_payment(config, event, invoice));
  // This token comes from the metadata of the invoice, while the action takes its user from the
  // subscription. The summary can therefore lack a user although the action has one.
  StripeEventOutcome summary{.maybe_user_token = stripe::get_metadata_user_token(invoice.metadata),
                             .maybe_stripe_customer_id = stripe::id_of(invoice.customer),
                             .should_ignore_retry = true};
  return EnrichedWebhookEvent{std::move(summary), std::move(action)};
}

static Enrichment extract_common_subscription_details(const ZentileStripeConfig& config, const stripe::Event& event,
                                                      SubscriptionEvent change) {
  auto object = TRY(object_of<stripe::Subscription>(event));
  log_info("Event: {}, data: {}", descriptor_of(event), json::write(object));
  // The payload contains the whole subscription, so this path needs no lookup at Stripe, unlike
  // the two for payments.
  auto subscription = subscription_summary_extractor(object);
  if (!subscription)
    return fail_delivery("Error extracting subscription from payload: " + subscription.error().debug());
  auto plan = TRY(plan_of(config, *subscription));
  auto user = TRY(subscriber_of(*subscription, "no user token in subscription event"));
  // `should_ignore_retry` keeps its default here, whereas the summaries of payments set it.
  StripeEventOutcome summary{.maybe_user_token = user.text,
                             .maybe_event_entity_id = subscription->stripe_subscription_id,
                             .maybe_stripe_customer_id = subscription->stripe_customer_id};
  return EnrichedWebhookEvent{std::move(summary), SubscriptionChanged{change, {user, *subscription, plan}}};
}

Enrichment handle_webhook_event_enrichment(const ZentileStripeConfig& config, const stripe::Event& event) {
  if (std::ranges::find(unwanted_types, event.type) != unwanted_types.end()) {
    log_info("Ignoring irrelevant event type: {}", event.type);
    StripeEventOutcome summary{.should_ignore_retry = true};
    return EnrichedWebhookEvent{std::move(summary)};
  }
  if (auto change = subscription_event_of(event.type))
    return extract_common_subscription_details(config, event, *change);
  if (event.type == "invoice.paid") return invoice_paid_extractor(config, event);
  if (event.type == "payment_intent.succeeded") return payment_intent_succeeded_extractor(config, event);
  // A failed payment is expected and needs no action here, so it gets no warning. Types that
  // aren't known do, but they succeed as well, since an error would make Stripe send them again.
  if (event.type != "invoice.payment_failed") log_warn("Unhandled Stripe webhook event : {}", descriptor_of(event));
  return EnrichedWebhookEvent{};
}
