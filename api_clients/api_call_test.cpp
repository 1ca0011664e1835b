#include "api_clients/api_call.h"

#include <gtest/gtest.h>

#include "api_clients/beeble_client/beeble_client.h"
#include "api_clients/fal_client/fal_client.h"
#include "api_clients/fal_client/fal_models.h"
#include "api_clients/grok_api_client/grok_api_client.h"
#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"
#include "lib/files/temporary_file.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/test_database.h"

TEST(Order, FailsIfTheProviderDoesNotRespondInTime) {
  using namespace std::chrono_literals;
  StandIn provider;
  std::atomic<std::chrono::milliseconds> delay = 0ms;
  auto accept = [&](std::string method, std::string path, std::string body) {
    // The handler runs after accept has returned, so it needs its own copy of body. The delay
    // outlives the orders and is read anew for each request.
    provider.answer(std::move(method), std::move(path), [&, body](auto&) {
      runtime::sleep_for(delay.load());
      return http::Response{.body = body};
    });
  };
  accept("POST", "/fal-ai/veo3.1", R"({"request_id":"r","gateway_request_id":"g"})");
  accept("POST", "/v1/videos/generations", R"({"request_id":"r"})");
  accept("POST", "/marble/v1/worlds:generate", R"({"operation_id":"o"})");
  accept("POST", "/v1/switchx/generations", R"({"id":"j","status":"in_queue"})");
  // This answer comes without a delay, so the upload case tests the timeout of the PUT that
  // follows it.
  provider.answer("POST", "/v1/uploads",
                  {.body = fmt::format(R"({{"id":"u","upload_url":"{}/put","beeble_uri":"b"}})", provider.url())});
  accept("PUT", "/put", "");

  const ProviderSettings settings{provider.url(), "key", "https://api.example.com/"};
  const FalInput input(fal_models::veo_3p1_text_to_video);
  auto film = must(TemporaryFile::create("film"));
  const std::pair<std::string, std::function<bool(std::chrono::milliseconds)>> orders[] = {
      {"fal", [&](auto timeout) { return !!submit_to_fal(settings, input, timeout); }},
      {"Grok", [&](auto timeout) { return !!grok::video_generation(settings, {}, timeout); }},
      {"World Labs", [&](auto timeout) { return !!generate_world(settings, {}, timeout); }},
      {"Beeble", [&](auto timeout) { return !!start_generation(settings, {}, timeout); }},
      {"upload",
       [&](auto timeout) { return !!upload_file_to_beeble(settings, "a", film.path(), "video/mp4", timeout); }},
  };
  for (const auto& [name, order] : orders) {
    delay = 0ms;
    EXPECT_TRUE(order(order_timeout)) << name;
    // Ten times the limit of 200 ms below, so a slow machine can't blur the result.
    delay = 2s;
    EXPECT_FALSE(order(200ms)) << name;
  }
}
