#pragma once
#include "api_clients/stripe_client/stripe_client.h"
#include "service/plugins/billing/common/webhook_intake.h"

// The voice site's account at Stripe.
struct StripeConfig {
  // The paths to which Stripe sends users back, on the web site from which they came.
  std::string checkout_success_path, checkout_cancel_path, portal_return_path;
  std::string default_portal_config_id;
  std::optional<std::string> maybe_publishable_key;
  stripe::StripeApi client;
  std::string secret_webhook_signing_key;
  StripeWebhookAddresses webhook_addresses;
  std::string account_id;

  static Result<StripeConfig> from_environment();
};
