#pragma once
// The data about the caller that the billing code of both product lines needs.
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

struct SubscriptionKey {
  PaymentsNamespace namespace_;
  std::string product_slug;
};

struct UserMetadata {
  UserToken user_token;
  std::optional<std::string> maybe_username, maybe_email;
  std::optional<std::string> maybe_existing_stripe_customer_id;  // in the voice site's account
  std::optional<std::string> maybe_loyalty_program_key;
  std::vector<SubscriptionKey> existing_subscriptions;  // active now, in any namespace, oldest first
};
