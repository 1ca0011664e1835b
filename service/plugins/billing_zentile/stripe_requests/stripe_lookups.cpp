/*
 * Turns the id of a payment or a subscription into a small summary by asking Stripe, and keeps
 * nothing between calls. A payment intent leads to its checkout session and the session to its
 * line items, which takes two requests, while a subscription arrives with its items. The two
 * summarizing lookups log a failed request before they return its error; the yes-or-no lookup
 * returns it without logging here.
 */
#include "service/plugins/billing_zentile/stripe_requests/stripe_lookups.h"

#include "lib/log/log.h"

Result<PurchaseSummary> stripe_lookup_purchase_from_payment_intent_success(const stripe::StripeApi& client,
                                                                           const std::string& payment_intent_id) {
  // Hands the reply back unchanged, so that it can sit inside TRY, which would otherwise return
  // the error before it is logged.
  auto logged = [&](auto reply) {
    if (!reply)
      log_error("Stripe Error looking up checkout session for payment intent {}: {}", payment_intent_id,
                reply.error().debug());
    return reply;
  };
  auto sessions = TRY(logged(client.list_checkout_sessions(payment_intent_id))).items();
  // With no session there is nothing to take a product from, and with two the choice would be
  // arbitrary, so both cases fail.
  if (sessions.size() != 1) {
    auto message = fmt::format("Expected exactly one checkout session for payment intent {}, found {}",
                               payment_intent_id, sessions.size());
    log_error("{}", message);
    return fail(message);
  }
  const auto& session = sessions.front();

  auto items = TRY(logged(client.list_line_items(session.id))).items();
  // Two items only cause a warning, and the first one counts. Zero items warn as well, then fail
  // before front() could read an empty list.
  if (items.size() != 1)
    log_warn("Unexpected number of line items: {} for checkout session {}", items.size(), session.id);
  if (items.empty()) return fail("No line items found in ListCheckoutSession request.");
  const auto& item = items.front();
  if (!item.price || !item.price->product) return fail("No items in ListCheckoutSession request.");
  return PurchaseSummary{item.price->product->id, item.quantity.value_or(1), session.invoice.has_value(),
                         session.customer_details.value_or(stripe::BuyerDetails{}).email};
}

Result<bool> stripe_lookup_is_pack_payment(const stripe::StripeApi& client, const std::string& payment_intent_id) {
  auto sessions = TRY(client.list_checkout_sessions(payment_intent_id)).items();
  // The empty check has to come first, because front() on an empty list is undefined.
  return !sessions.empty() && !sessions.front().invoice;
}

Result<SubscriptionSummary> stripe_lookup_subscription_from_subscription_id(const stripe::StripeApi& client,
                                                                            const std::string& subscription_id) {
  auto subscription = client.retrieve_subscription(subscription_id);
  if (!subscription) {
    log_error("Stripe Error looking up subscription for subscription id{}: {}", subscription_id,
              subscription.error().debug());
    return fail(subscription.error());
  }
  // Refers into `subscription`, which therefore has to stay alive until the summary is made.
  const auto& items = subscription->items.items();
  if (items.size() != 1)
    log_warn("Unexpected number of line items: {} for subscription {}", items.size(), subscription_id);
  if (items.empty()) return fail("No line items found in subscription.");
  return summarize_subscription(*subscription, items.front());
}
