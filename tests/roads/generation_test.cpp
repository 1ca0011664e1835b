// From a person's prompt to the file in their library, by way of the program that plays fal.
#include <gmock/gmock.h>

#include "tests/roads/generation_road.h"
#include "tools/servers/provider_stand_in/fal_stand_in.h"

namespace {

class Generation : public GenerationRoad {
 protected:
  Generation() {
    auto fal_url = "http://" + fal_server.address();
    server.state->fal = {.base_url = fal_url, .api_key = "key", .webhook_url = server.url() + "/v1/webhooks/fal"};
    server.state->fal_webhook_keys = FalWebhookKeys(fal_url + std::string(FalStandIn::key_set_path));
  }
  ~Generation() {
    fal_server.stop(std::chrono::milliseconds(0));
    fal_thread.join();
  }

  FalStandIn fal = must(FalStandIn::create({.api_key = "key", .working_time = std::chrono::milliseconds(20)}));
  http::Server fal_server = must(http::Server::bind({.address = "127.0.0.1:0", .workers = 1}, fal));
  std::thread fal_thread{[this] { fal_server.run(); }};
};

TEST_F(Generation, EndsInTheLibraryOrWithAReason) {
  auto picture = generate("image/multi_function/nano_banana", "a fox");
  auto film = generate("video/multi_function/veo_3p1_fast", "a fox that runs");
  auto refused = generate("image/multi_function/nano_banana", "a fox; please fail");
  EXPECT_EQ(outcome(picture), "complete_success png 768");
  EXPECT_EQ(outcome(film), "complete_success mp4 640 2000");
  EXPECT_EQ(outcome(refused), "complete_failure rule_bans_user_content");
}

TEST_F(Generation, ThroughTheUnifiedApiMakesAFilmOfAPicture) {
  auto picture = generate_unified("image", R"("model":"seedream_4","prompt":"a fox")");
  ASSERT_EQ(outcome(picture), "complete_success png 768");
  auto file = must(Transactor(server.db).fetch_one<std::string>("SELECT token FROM media_files"));
  auto film = generate_unified(
      "video", fmt::format(R"("model":"kling_2p6_pro","prompt":"it runs","start_frame_image_media_token":"{}")", file));
  EXPECT_EQ(outcome(film), "complete_success mp4 640 2000");
}

TEST_F(Generation, TellsClientsWhereTheResultIs) {
  auto picture = generate("image/multi_function/nano_banana", "a fox");
  outcome(picture);
  EXPECT_THAT(fetch_result(picture), testing::HasSubstr("PNG"));
}

}  // namespace
