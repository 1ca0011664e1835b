/*
 * Runs setup_providers under environment variables that the tests override, and checks the
 * resulting state, the error or the logged warning. A SetEnvironment object is meant to hold its
 * override only while it lives, so its scope decides which calls see the value. The last test
 * calls the parser of Stripe's addresses directly and needs no server.
 */
#include "service/web/lumora_web/startup/setup_providers.h"

#include <gmock/gmock.h>

#include "service/web/lumora_web/state/stripe_accounts.h"
#include "service/web/lumora_web/testing/test_server.h"

TEST(SetupProviders, DisableFalIfItsResultsWouldBeRejected) {
  TestServer server;
  ServerState& state = *server.state;
  state.server_environment = ServerEnvironment::Production;
  SetEnvironment webhook("FAL_WEBHOOK_URL", "https://api.example.com/v1/webhooks/fal");
  {
    // Only Production requires this setting, so the environment set above is what makes the call
    // fail.
    SetEnvironment unset("FAL_WEBHOOK_KEYS_URL", std::nullopt);
    EXPECT_THAT(setup_providers(state).error().message(), testing::HasSubstr("FAL_WEBHOOK_KEYS_URL"));
  }
  SetEnvironment empty("FAL_WEBHOOK_KEYS_URL", "");
  EXPECT_TRUE(setup_providers(state));
  // An empty setting counts as present, so the setup succeeds, but setup_fal clears the webhook
  // URL to stop orders.
  EXPECT_EQ(state.fal.webhook_url, "");
}

TEST(SetupProviders, FailIfResultsWouldBeLostBecauseOfAWrongAddress) {
  TestServer server;
  auto error_with = [&](const char* setting, const char* address) {
    SetEnvironment variable(setting, address);
    auto set_up = setup_providers(*server.state);
    // An empty string stands for success.
    return set_up ? "" : set_up.error().message();
  };
  for (auto setting : {"FAL_WEBHOOK_URL", "FAL_WEBHOOK_KEYS_URL", "BEEBLE_WEBHOOK_URL", "VEZERO_CUSTOM_CDN_HOST"}) {
    // The last address is well-formed apart from its scheme, so it is the comparison with http and
    // https that must reject it.
    for (auto address :
         {"\"https://api.example.com/a\"", "api.example.com/a", "api.example.com:443/a", "htps://a.example"})
      EXPECT_THAT(error_with(setting, address), testing::StartsWith(setting)) << address;
    // Blanks and line ends around a value are tolerated. HTTPS passes although check_addresses
    // compares with lower case, so Url::parse must normalize the scheme.
    for (auto address :
         {"", " ", "http://127.0.0.1:12345/v1/webhooks/fal", "https://[2001:db8::1]:8443/a/?secret=b%20c",
          "HTTPS://lumora_web/a", "https://b\u00fccher.example\r"})
      EXPECT_EQ(error_with(setting, address), "") << setting << address;
  }
}

TEST(SetupProviders, WarnIfResultsMayBeLost) {
  TestServer server;
  constexpr auto fal = "FAL_WEBHOOK_URL", beeble = "BEEBLE_WEBHOOK_URL";
  // The last value tells whether a warning is expected. A slash at the end breaks the match of
  // fal's path, but a query or a prefix such as /api doesn't. For Beeble, SECRET has 6 characters
  // and is too short, while 0123456789abcdef has just the 16 required.
  const std::tuple<const char*, const char*, bool> addresses[] = {
      {fal, "https://api.example.com", true},
      {fal, "https://api.example.com/v1/webhooks/fal/", true},
      {fal, "https://api.example.com/v1/webhooks/fal ", false},
      {fal, "https://example.com/api/v1/webhooks/fal?a=b", false},
      {fal, "", false},
      {beeble, "https://api.example.com/v1/webhooks/beeble?secret=SECRET", true},
      {beeble, "https://api.example.com/v1/webhooks/beeble?secret=0123456789abcdef", false},
      {beeble, "", false},
  };
  for (const auto& [setting, address, is_warned] : addresses) {
    SetEnvironment webhook(setting, address);
    testing::internal::CaptureStderr();
    must(setup_providers(*server.state));
    // Both warnings contain these words, so a row without a warning also needs the other
    // provider's address to cause none.
    EXPECT_EQ(testing::internal::GetCapturedStderr().contains("so the results of"), is_warned) << setting << address;
  }
}

TEST(SetupProviders, RemoveSlashesBehindTheHostOfFiles) {
  TestServer server;
  SetEnvironment api("VEZERO_CUSTOM_API_HOST", "https://vezero.example"),
      files("VEZERO_CUSTOM_CDN_HOST", "https://files.example// ");
  must(setup_providers(*server.state));
  EXPECT_EQ(server.state->vezero.host.cdn_host, "https://files.example");
}

TEST(SetupProviders, AcceptSecretsOfStripeAsFilesContainThem) {
  TestServer server;
  SetEnvironment voice_site("STRIPE_SECRET_WEBHOOK_SIGNING_KEY", "whsec_1\n"),
      creative_tool("STRIPE_ZENTILE_SECRET_WEBHOOK_KEY", " whsec_2\r\n"), addresses("STRIPE_WEBHOOK_IP_ADDRESSES", "");
  must(setup_providers(*server.state));
  const auto& [murmela, zentile] = *server.state->stripe;
  EXPECT_EQ(murmela.secret_webhook_signing_key, "whsec_1");
  EXPECT_EQ(zentile.secret_webhook_key, "whsec_2");
  for (const auto& accepted : {murmela.webhook_addresses, zentile.webhook_addresses})
    EXPECT_TRUE(accepted.contains("3.18.12.63"));
}

TEST(SetupProviders, AcceptAddressesOfStripeAsLogsContainThem) {
  // The prefix of an IPv4 address mapped to IPv6 is removed, and so is a port such as :51234.
  SetEnvironment addresses("STRIPE_WEBHOOK_IP_ADDRESSES", "::ffff:10.0.0.1, 10.0.0.2:51234, 10.0.0.3");
  EXPECT_THAT(stripe_webhook_ip_addresses(), testing::ElementsAre("10.0.0.1", "10.0.0.2", "10.0.0.3"));
}
