#pragma once
#include "api_clients/stripe_client/stripe_client.h"
#include "service/plugins/billing/common/webhook_intake.h"
#include "service/plugins/billing_zentile/configs/product_catalogue.h"

// The creative tool's account at Stripe.
struct ZentileStripeConfig {
  ServerEnvironment environment;
  std::string account_id;
  stripe::StripeApi client;
  std::string secret_webhook_key;
  StripeWebhookAddresses webhook_addresses;
  std::string checkout_success_url, checkout_cancel_url, portal_return_url;  // where Stripe sends users back to
  ProductCatalogue catalogue;

  static Result<ZentileStripeConfig> from_environment(ServerEnvironment environment);
};
