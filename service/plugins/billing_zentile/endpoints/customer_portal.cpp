/*
 * Creates sessions of Stripe's customer portal for an existing subscriber. The public functions
 * differ in the form that they start with: `open_flow` adds the redirect for a single task, and
 * `open_portal` adds the customer, sends the form and logs a failure. Only a switch of plan needs
 * a lookup at Stripe before that. The subscription itself changes later, when the customer acts on
 * the page.
 */
#include "service/plugins/billing_zentile/endpoints/customer_portal.h"

#include "lib/log/log.h"
#include "service/plugins/billing_zentile/stripe_requests/stripe_lookups.h"

static Result<std::string> open_portal(const ZentileStripeConfig& config, const OwnerSubscription& subscription,
                                       stripe::Form form) {
  // The customer id decides whose data the page shows, so the subscription passed in has to belong
  // to the user who asked for the page.
  form.add({{"customer", subscription.stripe_customer_id}, {"return_url", config.portal_return_url}});
  auto session = config.client.create_portal_session(form);
  if (session) return session->url;
  log_error("Stripe Error: {}", session.error().debug());
  return fail(session.error());
}

// Opens the portal for a single task. Stripe sends the user back when it is done.
static Result<std::string> open_flow(const ZentileStripeConfig& config, const OwnerSubscription& subscription,
                                     stripe::Form flow) {
  // A flow has two ways back: this redirect follows a completed task, while the `return_url` added
  // by `open_portal` is for a user who leaves without finishing.
  flow.add({{"flow_data[after_completion][type]", "redirect"},
            {"flow_data[after_completion][redirect][return_url]", config.portal_return_url}});
  return open_portal(config, subscription, std::move(flow));
}

Result<std::string> portal_to_manage_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription) {
  // Without `flow_data`, Stripe shows the start page of the portal and not a single task.
  return open_portal(config, subscription, {});
}

Result<std::string> portal_to_cancel_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription) {
  return open_flow(config, subscription,
                   {{"flow_data[type]", "subscription_cancel"},
                    {"flow_data[subscription_cancel][subscription]", subscription.stripe_subscription_id}});
}

Result<std::string> portal_to_update_payment_method(const ZentileStripeConfig& config,
                                                    const OwnerSubscription& subscription) {
  // The payment method is updated for the customer, so this flow names no subscription.
  return open_flow(config, subscription, {{"flow_data[type]", "payment_method_update"}});
}

Result<std::string> portal_to_switch_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription,
                                          ZentileSubscriptionSlug plan, PlanBillingCadence cadence) {
  const auto& id = subscription.stripe_subscription_id;
  const auto& price_id = config.catalogue.price_id(plan, cadence);
  // The update has to name the subscription item that it changes, and the id of that item is taken
  // from Stripe's reply. If the lookup fails, no portal page is opened.
  auto at_stripe = stripe_lookup_subscription_from_subscription_id(config.client, id);
  if (!at_stripe) {
    log_error("Error looking up existing subscription {} for user {}: {}", id, subscription.user_token,
              at_stripe.error().debug());
    return fail(at_stripe.error());
  }
  // This is logged before the page is opened, so it records a request to switch and not a
  // completed switch.
  log_info(
      "Switching user {} (stripe customer {}) with existing subscription {} and product {} to new plan {} with price "
      "ID {}",
      subscription.user_token, subscription.stripe_customer_id, id, subscription.stripe_product_id, plan, price_id);
  // The id of the existing item together with the new price replaces the price of that item.
  // Without the id, Stripe couldn't tell which item the new price is meant for.
  return open_flow(config, subscription,
                   {{"flow_data[type]", "subscription_update_confirm"},
                    {"flow_data[subscription_update_confirm][subscription]", id},
                    {"flow_data[subscription_update_confirm][items][0][id]", at_stripe->stripe_subscription_item_id},
                    {"flow_data[subscription_update_confirm][items][0][price]", price_id},
                    {"flow_data[subscription_update_confirm][items][0][quantity]", "1"}});
}
