#pragma once
// Sends requests to one Stripe account. Requests are never repeated. Errors don't contain the API key.
#include "api_clients/stripe_client/stripe_objects.h"

namespace stripe {

// URL-encoded parameters, named as in Stripe's documentation: {"line_items[0][price]", "price_1"}.
class Form {
 public:
  using Pair = std::pair<std::string_view, std::string_view>;
  Form(std::initializer_list<Pair> pairs = {}) { add(pairs); }
  void add(std::initializer_list<Pair> pairs);
  void add_if_given(std::string_view name, const std::optional<std::string>& value);
  const std::string& encoded() const { return encoded_; }

 private:
  std::string encoded_;
};

// Returns true if the request failed because its customer was deleted or never existed.
bool is_missing_customer(const Error& error);

class StripeApi {
 public:
  // Uses the address in STRIPE_API_URL, or Stripe's own if that isn't set.
  explicit StripeApi(std::string secret_key);

  Result<CheckoutSession> create_checkout_session(const Form& parameters) const;
  Result<PortalSession> create_portal_session(const Form& parameters) const;

  // Returns at most one session.
  Result<List<CheckoutSession>> list_checkout_sessions(std::string_view payment_intent_id) const;
  Result<List<LineItem>> list_line_items(std::string_view checkout_session_id) const;
  Result<Subscription> retrieve_subscription(std::string_view id) const;
  Result<Customer> retrieve_customer(std::string_view id) const;

  // These two return pages of 100, newest first. The cursor is the id of the last object on the previous page.
  Result<List<Invoice>> list_paid_invoices(DateTime since, const std::optional<std::string>& cursor) const;
  Result<List<PaymentIntent>> list_payment_intents(DateTime since, const std::optional<std::string>& cursor) const;

 private:
  struct Request;
  Result<std::string> send(const Request& request) const;
  template <class Reply>
  Result<Reply> ask(const Request& request) const;

  std::string base_url_, secret_key_;
};

}  // namespace stripe
