#include "service/plugins/billing/stripe/stripe_config.h"

#include "lib/easyenv/env.h"

Result<StripeConfig> StripeConfig::from_environment() {
  auto success_path = TRY(get_env_string_required("STRIPE_CHECKOUT_SUCCESS_URL_PATH"));
  auto cancel_path = TRY(get_env_string_required("STRIPE_CHECKOUT_CANCEL_URL_PATH"));
  auto return_path = TRY(get_env_string_required("STRIPE_PORTAL_RETURN_URL_PATH"));
  auto portal_config_id = TRY(get_env_string_required("STRIPE_PORTAL_DEFAULT_CONFIG_ID"));
  auto publishable_key = get_env_string_optional("STRIPE_PUBLISHABLE_KEY");
  auto secret_key = TRY(get_env_string_required("STRIPE_SECRET_KEY"));
  auto signing_key = TRY(get_env_string_required("STRIPE_SECRET_WEBHOOK_SIGNING_KEY"));
  auto account_id = TRY(get_env_string_required("STRIPE_MURMELA_ACCOUNT_ID"));
  return StripeConfig{.checkout_success_path = success_path,
                      .checkout_cancel_path = cancel_path,
                      .portal_return_path = return_path,
                      .default_portal_config_id = portal_config_id,
                      .maybe_publishable_key = publishable_key,
                      .client = stripe::StripeApi(secret_key),
                      .secret_webhook_signing_key = signing_key,
                      .webhook_addresses = stripe_webhook_ip_addresses(),
                      .account_id = account_id};
}
