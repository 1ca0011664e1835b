#pragma once
// Requests to one Stripe account. None is repeated, and no error shows the key.
#include "api_clients/stripe_client/stripe_objects.h"

namespace stripe {

// Parameters under the names of Stripe's documentation: {"line_items[0][price]", "price_1"}.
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

// Of a request that names a customer who was deleted, or who never was.
bool is_missing_customer(const Error& error);

class StripeApi {
 public:
  // At the address in STRIPE_API_URL, or at Stripe's own.
  explicit StripeApi(std::string secret_key);

  Result<CheckoutSession> create_checkout_session(const Form& parameters) const;
  Result<PortalSession> create_portal_session(const Form& parameters) const;

  // No more than one.
  Result<List<CheckoutSession>> list_checkout_sessions(std::string_view payment_intent_id) const;
  Result<List<LineItem>> list_line_items(std::string_view checkout_session_id) const;
  Result<Subscription> retrieve_subscription(std::string_view id) const;
  Result<Customer> retrieve_customer(std::string_view id) const;

  // Pages of 100, newest first. The cursor is the id of the last object of the page before.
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
