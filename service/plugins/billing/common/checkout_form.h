#pragma once
// Opens checkouts at Stripe, for both product lines.
#include "api_clients/stripe_client/stripe_client.h"
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

// The metadata of a checkout session, and of the payment or subscription that results from it. The webhooks recognize
// the buyer by the user token.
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

// Opens a checkout for one item. Stripe adds the taxes. If the customer was deleted at Stripe, removes their id from
// the database and opens a checkout that creates a new customer.
Result<stripe::CheckoutSession> open_checkout(const stripe::StripeApi& client, Transactor db, Checkout checkout,
                                              AddParameters add_parameters = nullptr);
