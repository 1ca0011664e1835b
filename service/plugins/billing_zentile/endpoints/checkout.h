#pragma once
// Opens a checkout at Stripe and gives the address of its page. Nothing is sold yet: the webhook hears of the payment.
#include "lib/mysql/mysql.h"
#include "service/plugins/billing/common/checkout_form.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

struct Buyer {
  CheckoutMetadata metadata;
  std::optional<std::string> maybe_customer_id = {};
};

// The customer as whom the user has bought credits before. When that can't be found out, Stripe makes a new one.
std::optional<std::string> find_linked_customer(Transactor db, const UserToken& user);

// Of up to 100 such packs.
Result<std::string> create_credits_pack_checkout_session(const ZentileStripeConfig& config, Transactor db,
                                                         const std::string& price_id, const Buyer& buyer);
Result<std::string> create_subscription_checkout_session(const ZentileStripeConfig& config, Transactor db,
                                                         const std::string& price_id, const Buyer& buyer);
