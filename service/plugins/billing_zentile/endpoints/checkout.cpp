/*
 * Opens Stripe checkout sessions for credit packs and plans. Both public creators go through
 * `checkout_url` and differ only in the mode, which also selects the function that adds the
 * parameters of that mode. `find_linked_customer` can supply the customer id of a `Buyer`, and
 * that id decides whether a pack checkout offers saved payment methods.
 */
#include "service/plugins/billing_zentile/endpoints/checkout.h"

#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/users/user_stripe_customer_links/user_stripe_customer_links.h"

std::optional<std::string> find_linked_customer(Transactor db, const UserToken& user) {
  auto link = mysql_queries::find_user_stripe_customer_link(db, user, PaymentsNamespace::Zentile);
  if (!link) log_warn("Error looking up user's ({}) existing stripe customer link: {}", user, debug(link.error()));
  // The first test is for a failed query, the second for a user without a link. A failure is only
  // logged, so it doesn't keep the user from buying.
  return link && *link ? std::optional((*link)->stripe_customer_id) : std::nullopt;
}

// Stripe accepts these parameters only if there is a customer, or if the checkout creates one.
static void offer_saved_payment_methods(stripe::Form& form) {
  form.add({{"saved_payment_method_options[allow_redisplay_filters][0]", "always"},
            {"saved_payment_method_options[allow_redisplay_filters][1]", "limited"},
            {"saved_payment_method_options[allow_redisplay_filters][2]", "unspecified"},
            {"saved_payment_method_options[payment_method_save]", "enabled"}});
}

static void add_pack_parameters(stripe::Form& form, const Checkout& checkout) {
  // The buyer can change the quantity on Stripe's page, so the number of packs is known only after
  // the payment. The webhook takes it from its lookup of the purchase.
  form.add({{"line_items[0][adjustable_quantity][enabled]", "true"},
            {"line_items[0][adjustable_quantity][minimum]", "1"},
            {"line_items[0][adjustable_quantity][maximum]", "100"},
            {"payment_intent_data[setup_future_usage]", "on_session"}});
  // A pack checkout may have no customer, so the parameters depend on the id. A plan checkout adds
  // them without a check, because Stripe creates a customer for a subscription if none is given.
  if (checkout.maybe_customer_id) offer_saved_payment_methods(form);
}

// The unused parameter keeps the signature equal to that of `add_pack_parameters`, so
// `checkout_url` can choose between the two with one expression.
static void add_plan_parameters(stripe::Form& form, const Checkout&) {
  form.add({{"allow_promotion_codes", "true"}});
  offer_saved_payment_methods(form);
}

static Result<std::string> checkout_url(const ZentileStripeConfig& config, Transactor db, CheckoutMode mode,
                                        const std::string& price_id, const Buyer& buyer) {
  if (buyer.maybe_customer_id)
    log_info("Adding existing stripe customer id to checkout session: {}", *buyer.maybe_customer_id);
  auto session = open_checkout(config.client, db,
                               {.mode = mode,
                                .price_id = price_id,
                                .success_url = config.checkout_success_url,
                                .cancel_url = config.checkout_cancel_url,
                                .metadata = buyer.metadata,
                                .maybe_customer_id = buyer.maybe_customer_id},
                               mode == CheckoutMode::Payment ? add_pack_parameters : add_plan_parameters);
  if (!session) {
    log_error("Stripe Error: {}", session.error().debug());
    return fail(session.error());
  }
  // A session at Stripe has a URL only in some states, so a successful reply alone isn't enough to
  // send the buyer on.
  if (!session->url) return fail("the checkout session has no URL");
  return *session->url;
}

Result<std::string> create_credits_pack_checkout_session(const ZentileStripeConfig& config, Transactor db,
                                                         const std::string& price_id, const Buyer& buyer) {
  return checkout_url(config, db, CheckoutMode::Payment, price_id, buyer);
}

Result<std::string> create_subscription_checkout_session(const ZentileStripeConfig& config, Transactor db,
                                                         const std::string& price_id, const Buyer& buyer) {
  return checkout_url(config, db, CheckoutMode::Subscription, price_id, buyer);
}
