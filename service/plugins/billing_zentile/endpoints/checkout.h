#pragma once
// Opens a checkout at Stripe, and returns the URL of its page. Nothing is sold yet: the webhook is notified of the
// payment.
#include "lib/mysql/mysql.h"
#include "service/plugins/billing/common/checkout_form.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

struct Buyer {
  CheckoutMetadata metadata;
  std::optional<std::string> maybe_customer_id = {};
};

// Returns the user's customer id from earlier purchases of credits. Returns nullopt if there is none or the database
// fails. Stripe then creates a new customer.
std::optional<std::string> find_linked_customer(Transactor db, const UserToken& user);

// The buyer can choose up to 100 of these packs.
Result<std::string> create_credits_pack_checkout_session(const ZentileStripeConfig& config, Transactor db,
                                                         const std::string& price_id, const Buyer& buyer);
Result<std::string> create_subscription_checkout_session(const ZentileStripeConfig& config, Transactor db,
                                                         const std::string& price_id, const Buyer& buyer);
