// Tests generations, from the user's prompt to the file in their library, with the program that stands in for fal.
#include <gmock/gmock.h>

#include "tests/end_to_end/generation_fixture.h"
#include "tests/testing/media.h"
#include "tools/servers/provider_stand_in/fal_stand_in.h"

namespace {

class Generation : public GenerationFixture {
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
  auto video = generate("video/multi_function/veo_3p1_fast", "a fox that runs");
  auto refused = generate("image/multi_function/nano_banana", "a fox; please fail");
  EXPECT_EQ(outcome(picture), "complete_success png 768");
  EXPECT_EQ(outcome(video), "complete_success mp4 640 2000");
  EXPECT_EQ(outcome(refused), "complete_failure rule_bans_user_content");
}

TEST_F(Generation, ThroughTheUnifiedApiTurnsAPictureIntoAVideo) {
  auto picture = generate_unified("image", R"("model":"seedream_4","prompt":"a fox")");
  ASSERT_EQ(outcome(picture), "complete_success png 768");
  auto file = must(Transactor(server.db).fetch_one<std::string>("SELECT token FROM media_files"));
  auto video = generate_unified(
      "video", fmt::format(R"("model":"kling_2p6_pro","prompt":"it runs","start_frame_image_media_token":"{}")", file));
  EXPECT_EQ(outcome(video), "complete_success mp4 640 2000");
}

TEST_F(Generation, ThroughTheUnifiedApiMakesSoundsMeshesAndSplats) {
  auto picture = upload_picture(make_picture("png"));
  auto sound = generate_unified("audio", R"("model":"seed_audio_1p0","prompt":"a fox barks")");
  auto mesh = generate_unified("mesh", fmt::format(R"("model":"meshy_v6","front_image_media_token":"{}")", picture));
  auto splat =
      generate_unified("splat", fmt::format(R"("model":"triposplat","reference_image_media_tokens":["{}"])", picture));
  EXPECT_THAT(outcome(sound), testing::StartsWith("complete_success mp3"));
  EXPECT_EQ(outcome(mesh), "complete_success glb");
  EXPECT_EQ(outcome(splat), "complete_success ply");
  EXPECT_THAT(fetch_result(sound), testing::StartsWith("ID3"));
  EXPECT_THAT(fetch_result(mesh), testing::StartsWith("glTF"));
  EXPECT_THAT(fetch_result(splat), testing::StartsWith("ply"));
  EXPECT_THAT(must(Transactor(server.db).fetch_all<std::string>(
                  "SELECT media_class FROM media_files WHERE maybe_cover_image_media_file_token = ?", picture)),
              testing::UnorderedElementsAre("mesh", "splat"));
}

TEST_F(Generation, TellsClientsWhereTheResultIs) {
  auto picture = generate("image/multi_function/nano_banana", "a fox");
  outcome(picture);
  EXPECT_THAT(fetch_result(picture), testing::HasSubstr("PNG"));
}

}  // namespace
