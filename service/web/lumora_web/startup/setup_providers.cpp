#include "service/web/lumora_web/startup/setup_providers.h"

#include "api_clients/beeble_client/beeble_client.h"
#include "api_clients/gmicloud_client/gmicloud_client.h"
#include "api_clients/provider_urls.h"
#include "api_clients/vezero_web_client/requests.h"
#include "lib/easyenv/env.h"
#include "lib/easyenv/variable.h"
#include "lib/log/log.h"
#include "lib/url_utils/url.h"
#include "service/web/lumora_web/state/stripe_accounts.h"

// If its key is missing, a provider rejects all requests, but the rest of the server works.
static std::string optional_key(const char* name) { return get_env_string_optional(name).value_or(""); }

// Fails if one of the addresses at which providers deliver results or fetch files is wrong. Otherwise, orders would be
// paid for, but their results would be lost. An empty address is valid: nothing is ordered from that provider.
static Result<void> check_addresses() {
  for (auto setting : {"FAL_WEBHOOK_URL", "FAL_WEBHOOK_KEYS_URL", "BEEBLE_WEBHOOK_URL", "VEZERO_CUSTOM_CDN_HOST"}) {
    auto text = read_variable(setting).value_or("");
    auto url = Url::parse(text);
    if (!text.empty() && (!url || (url->scheme != "https" && url->scheme != "http")))
      return fail(fmt::format(
          "{} is not a valid URL: it must begin with https:// or http://, without quotes, blanks or comments",
          setting));
  }
  return {};
}

static Result<void> setup_fal(ServerState& state) {
  state.fal.base_url = base_url_from_env("FAL_API_URL", "https://queue.fal.run");
  state.fal.api_key = TRY(get_env_string_required("FAL_API_KEY"));
  state.fal.webhook_url = TRY(get_env_string_required("FAL_WEBHOOK_URL"));
  constexpr auto keys_setting = "FAL_WEBHOOK_KEYS_URL";
  auto keys_url = get_env_string_optional(keys_setting);
  if (state.server_environment == ServerEnvironment::Production) keys_url = TRY(get_env_string_required(keys_setting));
  // Without keys, the server rejects every result, although it was paid for. Therefore, an empty setting clears the
  // webhook URL, which makes all orders fail. If the setting is missing, which only development allows, orders are sent
  // anyway.
  if (keys_url == "") state.fal.webhook_url = "";
  state.fal_webhook_keys = FalWebhookKeys(keys_url);
  // Only a warning, because a proxy may rewrite the path.
  if (auto webhook = Url::parse(*state.fal.webhook_url); webhook && !webhook->path.ends_with("/v1/webhooks/fal"))
    log_warn("The path of FAL_WEBHOOK_URL doesn't end with /v1/webhooks/fal, so the results of fal may be lost.");
  return {};
}

Result<void> setup_providers(ServerState& state) {
  TRY(check_addresses());
  state.beeble.base_url = base_url_from_env("BEEBLE_API_URL", "https://api.beeble.ai");
  state.beeble.api_key = TRY(get_env_string_required("BEEBLE_API_KEY"));
  state.beeble.webhook_url = TRY(get_env_string_required("BEEBLE_WEBHOOK_URL"));
  if (state.beeble.webhook_url != "" && beeble_webhook_secret(*state.beeble.webhook_url).empty())
    log_warn(
        "BEEBLE_WEBHOOK_URL has no secret of at least 16 letters and digits, so the results of Beeble will be lost.");
  state.openai_api_key = TRY(get_env_string_required("OPENAI_API_KEY"));
  state.vezero.host = resolve_host();
  auto cookies = TRY(get_env_string_required("SEEDANCE2PRO_COOKIES"));
  auto whitelist_cookies = TRY(get_env_string_required("SEEDANCE2PRO_WHITELIST_COOKIES"));
  state.vezero.cookies = {cookies, whitelist_cookies, optional_key("SEEDANCE2PRO_BYTEPLUS_ULTRA_COOKIES")};
  state.gmi_cloud = {.base_url = gmi_cloud_url(), .api_key = GmiCloudApiKey(optional_key("GMICLOUD_API_KEY")).text};
  state.grok = {.base_url = grok_url(), .api_key = optional_key("GROK_API_KEY")};
  state.world_labs = {.base_url = world_labs_url(), .api_key = optional_key("WORLDLABS_API_KEY")};
  state.email.base_url = base_url_from_env("RESEND_API_URL", "https://api.resend.com");
  state.email.api_key = TRY(get_env_string_required("RESEND_API_KEY"));
  auto murmela = TRY(StripeConfig::from_environment());
  auto zentile = TRY(ZentileStripeConfig::from_environment(state.server_environment));
  state.stripe = std::make_shared<StripeAccounts>(std::move(murmela), std::move(zentile));
  // Google never issues a token for an empty client id, so users can't sign in with Google unless this is set.
  state.google_sign_in = {.certs = GoogleSignInCert(base_url_from_env("GOOGLE_SIGN_IN_CERTS_URL",
                                                                      "https://www.googleapis.com/oauth2/v3/certs")),
                          .rules = {.issuer = get_env_string_or_default("GOOGLE_SIGN_IN_ISSUER", "accounts.google.com"),
                                    .audience = get_env_string_or_default("GOOGLE_SIGN_IN_CLIENT_ID", "")}};
  return setup_fal(state);
}
