#include "service/plugins/billing/common/checkout_form.h"

static void add_metadata(stripe::Form& form, std::string_view place, const CheckoutMetadata& metadata) {
  auto add = [&](std::string_view key, const std::optional<std::string>& value) {
    form.add_if_given(fmt::format("{}[{}]", place, key), value);
  };
  add("user_token", metadata.user_token.text);
  add("username", metadata.maybe_username);
  add("email", metadata.maybe_email);
  add("tolt_referral", metadata.maybe_tolt_referral);
}

stripe::Form checkout_form(const Checkout& checkout) {
  stripe::Form form{{"mode", to_str(checkout.mode)},     {"success_url", checkout.success_url},
                    {"cancel_url", checkout.cancel_url}, {"line_items[0][price]", checkout.price_id},
                    {"line_items[0][quantity]", "1"},    {"automatic_tax[enabled]", "true"}};
  form.add_if_given("customer", checkout.maybe_customer_id);
  add_metadata(form, "metadata", checkout.metadata);
  bool is_payment = checkout.mode == CheckoutMode::Payment;
  add_metadata(form, is_payment ? "payment_intent_data[metadata]" : "subscription_data[metadata]", checkout.metadata);
  return form;
}
