#include "service/web/lumora_web/startup/setup_providers.h"

#include <gmock/gmock.h>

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
