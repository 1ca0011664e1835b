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
    SetEnvironment unset("FAL_WEBHOOK_KEYS_URL", std::nullopt);
    EXPECT_THAT(setup_providers(state).error().message(), testing::HasSubstr("FAL_WEBHOOK_KEYS_URL"));
  }
  SetEnvironment empty("FAL_WEBHOOK_KEYS_URL", "");
  EXPECT_TRUE(setup_providers(state));
  EXPECT_EQ(state.fal.webhook_url, "");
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
