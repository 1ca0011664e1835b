// Tests the generation of worlds, from the user's prompt to the file in their library, with the worker that polls World
// Labs.
#include <gmock/gmock.h>

#include "tests/end_to_end/generation_fixture.h"
#include "tests/testing/media.h"
#include "tests/testing/running_program.h"
#include "tests/testing/stand_in.h"

namespace {

class WorldGeneration : public GenerationFixture {
 protected:
  WorldGeneration() {
    server.state->world_labs = {.base_url = world_labs.url(), .api_key = "key"};
    world_labs.answer("POST", "/marble/v1/worlds:generate", {.body = R"({"operation_id":"op_1"})"});
    operation_answers(R"("done":false)");  // for the first poll
  }
  void operation_answers(std::string_view fields) {
    world_labs.answer("GET", "/marble/v1/operations/op_1",
                      {.body = fmt::format(R"({{"operation_id":"op_1",{}}})", fields)});
  }
  RunningProgram start_worker() const {
    return {"world_scene_job",
            {{"MYSQL_URL", server.db.url()},
             {"WORLDLABS_API_URL", world_labs.url()},
             {"WORLDLABS_API_KEY", "key"},
             {"WORLDLABS_POLL_INTERVAL_MILLIS", "20"}}};
  }
  void operation_ends_with_a_den() {
    world_labs.answer("GET", "/den.spz", {.body = "a million splats"});
    operation_answers(fmt::format(
        R"("done":true,"response":{{"world_id":"w","assets":{{"splats":{{"spz_urls":{{"full_res":"{}/den.spz"}}}}}}}})",
        world_labs.url()));
  }
  void offer_upload(const std::string& asset) {
    world_labs.answer(
        "POST", "/marble/v1/media-assets:prepare_upload",
        {.body = fmt::format(R"({{"media_asset":{{"media_asset_id":"{0}","file_name":"f","kind":"image"}},)"
                             R"("upload_info":{{"upload_url":"{1}/{0}","upload_method":"PUT"}}}})",
                             asset, world_labs.url())});
    world_labs.answer("PUT", "/" + asset, {.status = 200});
  }

  StandIn world_labs;
};

TEST_F(WorldGeneration, EndsWithASplatThatClientsCanFetch) {
  operation_ends_with_a_den();
  auto worker = start_worker();
  auto world = generate("splat/worldlabs_marble_0p1_mini", "a den");
  EXPECT_EQ(outcome(world), "complete_success spz") << worker.log();
  EXPECT_EQ(fetch_result(world), "a million splats");
  EXPECT_EQ(balance(), credits - 18);
}

TEST_F(WorldGeneration, ThroughTheUnifiedApiUsesCopiesOfTheReferencePictures) {
  auto front = make_picture("png"), back = make_media({"-f", "lavfi", "-i", "color", "-frames:v", "1"}, "png");
  for (auto asset : {"front", "back"}) offer_upload(asset);
  auto world =
      generate_unified("splat", fmt::format(R"("model":"marble_1p1","reference_image_media_tokens":["{}","{}"])",
                                            upload_picture(front), upload_picture(back)));
  auto sent = world_labs.requests();
  ASSERT_EQ(sent.size(), 5);
  EXPECT_EQ(sent[1].body, front);
  EXPECT_EQ(sent[3].body, back);
  EXPECT_THAT(sent[4].body, testing::ContainsRegex(R"("multi-image".*"front".*"back")"));

  operation_ends_with_a_den();
  auto worker = start_worker();
  EXPECT_EQ(outcome(world), "complete_success spz") << worker.log();
  EXPECT_EQ(fetch_result(world), "a million splats");
  EXPECT_EQ(balance(), credits - 167);
}

TEST_F(WorldGeneration, ThatFailsIsRefunded) {
  operation_answers(R"("done":true,"error":{"code":3,"message":"Please modify your prompt."})");
  auto world = generate("splat/worldlabs_marble_0p1_mini", "a den");
  EXPECT_EQ(balance(), credits - 18);
  auto worker = start_worker();
  EXPECT_EQ(outcome(world), "complete_failure model_rules_violation") << worker.log();
  EXPECT_EQ(balance(), credits);

  world = generate_unified("splat", R"("model":"marble_1p1","prompt":"a den")");
  EXPECT_EQ(outcome(world), "complete_failure model_rules_violation") << worker.log();
  EXPECT_EQ(balance(), credits);
}

}  // namespace
