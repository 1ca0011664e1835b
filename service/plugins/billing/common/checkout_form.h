#pragma once
// What the checkouts of both product lines send to Stripe.
#include "api_clients/stripe_client/stripe_client.h"
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

// Goes onto the session and onto the payment or subscription that comes of it. By its token the webhooks know the
// buyer.
struct CheckoutMetadata {
  UserToken user_token;
  std::optional<std::string> maybe_username = {}, maybe_email = {}, maybe_tolt_referral = {};
};

enum class CheckoutMode : uint8_t { Payment, Subscription };
constexpr auto words_of(CheckoutMode) { return words("payment", "subscription"); }

struct Checkout {
  CheckoutMode mode;
  std::string price_id;
  std::string success_url, cancel_url;
  CheckoutMetadata metadata;
  std::optional<std::string> maybe_customer_id;
};
using AddParameters = void (*)(stripe::Form& form, const Checkout& checkout);

// Sells one of the thing, with taxes as Stripe works them out. A customer who was deleted at Stripe is forgotten, and
// the buyer gets a checkout that makes a new one.
Result<stripe::CheckoutSession> open_checkout(const stripe::StripeApi& client, Transactor db, Checkout checkout,
                                              AddParameters add_parameters = nullptr);
