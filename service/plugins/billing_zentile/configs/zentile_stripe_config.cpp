/*
 * Assembles the Stripe settings from environment variables and the product file. The first missing
 * variable or unreadable catalogue ends the function with an error, so there is no partly filled
 * configuration. The argument selects the section of the product file, while the keys and the
 * account id come from the same variables in each environment and have to match it.
 */
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

#include "lib/easyenv/env.h"

Result<ZentileStripeConfig> ZentileStripeConfig::from_environment(ServerEnvironment environment) {
  auto account_id = TRY(get_env_string_required("STRIPE_ZENTILE_ACCOUNT_ID"));
  auto secret_key = TRY(get_env_string_required("STRIPE_ZENTILE_SECRET_KEY"));
  auto webhook_key = TRY(get_env_string_required("STRIPE_ZENTILE_SECRET_WEBHOOK_KEY"));
  auto success_url = TRY(get_env_string_required("STRIPE_ZENTILE_CHECKOUT_SUCCESS_URL"));
  auto cancel_url = TRY(get_env_string_required("STRIPE_ZENTILE_CHECKOUT_CANCEL_URL"));
  auto return_url = TRY(get_env_string_required("STRIPE_ZENTILE_PORTAL_RETURN_URL"));

  constexpr const char* setting = "ZENTILE_PRODUCTS_CONFIG_FILE";
  auto path = get_env_string_or_default(setting, "./configs/zentile_products.toml");
  auto catalogue = ProductCatalogue::read(path, environment);
  // `TRY` would pass on the bare error. This adds which setting and which path were used, as the
  // path may be the default.
  if (!catalogue) return fail(fmt::format("{} can't be read from {}", setting, path), catalogue.error());

  return ZentileStripeConfig{.environment = environment,
                             .account_id = account_id,
                             .client = stripe::StripeApi(secret_key),
                             .secret_webhook_key = webhook_key,
                             .webhook_addresses = stripe_webhook_ip_addresses(),
                             .checkout_success_url = success_url,
                             .checkout_cancel_url = cancel_url,
                             .portal_return_url = return_url,
                             .catalogue = *std::move(catalogue)};
}
