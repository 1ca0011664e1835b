#include "service/plugins/billing/common/checkout_form.h"

#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user_stripe_customer_links/user_stripe_customer_links.h"

static void add_metadata(stripe::Form& form, std::string_view place, const CheckoutMetadata& metadata) {
  auto add = [&](std::string_view key, const std::optional<std::string>& value) {
    form.add_if_given(fmt::format("{}[{}]", place, key), value);
  };
  add("user_token", metadata.user_token.text);
  add("username", metadata.maybe_username);
  add("email", metadata.maybe_email);
  add("tolt_referral", metadata.maybe_tolt_referral);
}

static stripe::Form checkout_form(const Checkout& checkout) {
  stripe::Form form{{"mode", to_str(checkout.mode)},     {"success_url", checkout.success_url},
                    {"cancel_url", checkout.cancel_url}, {"line_items[0][price]", checkout.price_id},
                    {"line_items[0][quantity]", "1"},    {"automatic_tax[enabled]", "true"}};
  form.add_if_given("customer", checkout.maybe_customer_id);
  add_metadata(form, "metadata", checkout.metadata);
  bool is_payment = checkout.mode == CheckoutMode::Payment;
  add_metadata(form, is_payment ? "payment_intent_data[metadata]" : "subscription_data[metadata]", checkout.metadata);
  return form;
}

// Removes the id from both places that may contain it: the voice site's column and the creative tool's links.
static void forget_customer(Transactor db, const UserToken& user, const std::string& customer_id) {
  log_warn("Customer {} of user {} no longer exists at Stripe. Removing it from the database.", customer_id, user);
  auto forget = [&]() -> Result<void, DatabaseError> {
    TRY(mysql_queries::forget_stripe_customer_id_of_user(db, user, customer_id));
    return mysql_queries::delete_user_stripe_customer_link(db, user, customer_id);
  };
  (void)mysql_queries::log_failure(LogLevel::Error, "Could not remove a Stripe customer from the database", forget());
}

Result<stripe::CheckoutSession> open_checkout(const stripe::StripeApi& client, Transactor db, Checkout checkout,
                                              AddParameters add_parameters) {
  auto open = [&] {
    auto form = checkout_form(checkout);
    if (add_parameters) add_parameters(form, checkout);
    return client.create_checkout_session(form);
  };
  auto session = open();
  if (session || !checkout.maybe_customer_id || !stripe::is_missing_customer(session.error())) return session;
  forget_customer(db, checkout.metadata.user_token, *checkout.maybe_customer_id);
  checkout.maybe_customer_id = std::nullopt;
  return open();
}
