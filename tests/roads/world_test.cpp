// From a person's prompt to the world in their library, by way of the worker that asks World Labs.
#include <gmock/gmock.h>

#include "tests/roads/generation_road.h"
#include "tests/testing/running_program.h"
#include "tests/testing/stand_in.h"

namespace {

class WorldGeneration : public GenerationRoad {
 protected:
  WorldGeneration() {
    server.state->world_labs = {.base_url = world_labs.url(), .api_key = "key"};
    world_labs.answer("POST", "/marble/v1/worlds:generate", {.body = R"({"operation_id":"op_1"})"});
    operation_answers(R"("done":false)");  // the first time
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
  uint64_t balance() { return must(Transactor(server.db).fetch_one<uint64_t>("SELECT banked_credits FROM wallets")); }

  StandIn world_labs;
};

TEST_F(WorldGeneration, EndsWithASplatThatClientsCanFetch) {
  world_labs.answer("GET", "/den.spz", {.body = "a million splats"});
  operation_answers(fmt::format(
      R"("done":true,"response":{{"world_id":"w","assets":{{"splats":{{"spz_urls":{{"full_res":"{}/den.spz"}}}}}}}})",
      world_labs.url()));
  auto worker = start_worker();
  auto world = generate("splat/worldlabs_marble_0p1_mini", "a den");
  EXPECT_EQ(outcome(world), "complete_success spz") << worker.log();
  EXPECT_EQ(fetch_result(world), "a million splats");
  EXPECT_EQ(balance(), credits - 18);
}

TEST_F(WorldGeneration, ThatFailsIsRefunded) {
  operation_answers(R"("done":true,"error":{"code":3,"message":"Please modify your prompt."})");
  auto world = generate("splat/worldlabs_marble_0p1_mini", "a den");
  EXPECT_EQ(balance(), credits - 18);
  auto worker = start_worker();
  EXPECT_EQ(outcome(world), "complete_failure model_rules_violation") << worker.log();
  EXPECT_EQ(balance(), credits);
}

}  // namespace
