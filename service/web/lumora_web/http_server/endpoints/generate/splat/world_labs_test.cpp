#include <gmock/gmock.h>

#include "lib/random/random.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/stand_in.h"

namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class WorldLabsTest : public testing::Test {
 protected:
  WorldLabsTest() {
    server.state->world_labs = {.base_url = world_labs.url(), .api_key = "our key"};
    // The lambda reads `answer` at the time of each request, so a test changes the provider's
    // behaviour simply by assigning to it.
    world_labs.answer("POST", "/marble/v1/worlds:generate", [this](auto&) { return answer; });
    server.db.insert("media_files", {{"token", "m_fox"},
                                     {"media_class", "image"},
                                     {"media_type", "png"},
                                     {"origin_category", "upload"},
                                     {"origin_product_category", "unknown"},
                                     {"creator_set_visibility", "public"},
                                     {"public_bucket_directory_hash", "fox"},
                                     {"maybe_public_bucket_extension", ".png"}});
    // 144 credits pay for exactly one mini world at 18 and one plus world at 126, which lets the
    // first test drain the wallet to 0.
    make_wallet(server.db, ann, 144);
  }

  // `fields` is pasted straight after the token, so it must start with a comma. The default token
  // is new for each call, which keeps separate requests from counting as repeats.
  http::Response ask(std::string_view size, std::string_view fields, http::Headers headers,
                     std::string token = generate_random_uuid()) {
    return server.ask("POST", fmt::format("/v1/generate/splat/worldlabs_marble_0p1_{}", size), std::move(headers),
                      fmt::format(R"({{"uuid_idempotency_token":"{}"{}}})", token, fields));
  }
  uint64_t balance() { return must(Transactor(server.db).fetch_one<uint64_t>("SELECT banked_credits FROM wallets")); }
  // CONCAT_WS skips NULLs, so a job without an image ends at its prompt and a job without a prompt
  // goes straight on to its media token. The 1 in the expected rows means that a ledger entry is
  // attached.
  std::vector<std::string> jobs() {
    return must(Transactor(server.db).fetch_all<std::string>(R"(
        SELECT CONCAT_WS(' ', job_type, job.maybe_model_type, maybe_external_third_party_id, status,
                         maybe_wallet_ledger_entry_token IS NOT NULL, maybe_generation_mode, maybe_positive_prompt,
                         media_token, context_semantic_type)
        FROM generic_inference_jobs AS job
        JOIN prompts ON prompts.token = job.maybe_prompt_token
        LEFT JOIN prompt_context_items AS item ON item.prompt_token = prompts.token
        ORDER BY job.id)"));
  }

  http::Response answer{.body = R"({"operation_id":"op_1","done":false})"};
  StandIn world_labs;
  TestServer server;
  // Members are initialised in the order of declaration: the user needs the server's database, and
  // the headers need both.
  UserToken ann = make_user(server.db);
  http::Headers signed_in = server.signed_in(ann);
};

TEST_F(WorldLabsTest, MakesWorldsFromPromptsAndImages) {
  auto token = generate_random_uuid();
  EXPECT_EQ(ask("mini", R"(,"prompt":"a den")", signed_in, token).status, 200);
  // The repeated token is refused without a second charge: 144 - 18 leaves 126.
  EXPECT_EQ(ask("mini", R"(,"prompt":"a den")", signed_in, token).status, 400);
  EXPECT_EQ(balance(), 126);
  EXPECT_EQ(ask("plus", R"(,"image_media_file_token":"m_fox")", signed_in).status, 200);
  EXPECT_EQ(balance(), 0);
  EXPECT_EQ(ask("mini", R"(,"prompt":"a den")", signed_in).status, 402);

  auto sent = world_labs.requests();
  // Two requests, not four: neither the repeated token nor the unpaid order reached the provider.
  // This is an ASSERT because the next lines index into the list.
  ASSERT_EQ(sent.size(), 2);
  EXPECT_EQ(sent[0].headers.get("WLT-Api-Key"), "our key");
  EXPECT_EQ(sent[0].body, R"({"world_prompt":{"type":"text","text_prompt":"a den"},"model":"marble-1.0-draft"})");
  EXPECT_THAT(sent[1].body,
              testing::MatchesRegex(R"(\{"world_prompt":\{"type":"image","image_prompt":\{"source":"uri",)"
                                    R"("uri":"http[^"]*fox[^"]*"\}\},"model":"marble-1.0"\})"));
  EXPECT_THAT(jobs(), ElementsAre("worldlabs_queue marble_0p1_mini op_1 pending 1 reference a den",
                                  "worldlabs_queue marble_0p1_plus op_1 pending 1 reference m_fox imgref"));
}

TEST_F(WorldLabsTest, ChargesNothingForAFailedWorld) {
  auto banned = server.signed_in(make_user(server.db, {.columns = {{"is_banned", true}}}));
  for (auto size : {"mini", "plus"})
    for (const auto& headers : {http::Headers{}, banned})
      EXPECT_EQ(ask(size, R"(,"prompt":"a den")", headers).status, 401);
  EXPECT_EQ(ask("mini", R"(,"prompt":null)", signed_in).status, 400);
  EXPECT_EQ(ask("mini", R"(,"image_media_file_token":"m_owl")", signed_in).status, 400);  // there's no such file
  EXPECT_THAT(world_labs.requests(), IsEmpty());

  struct {
    int status;
    std::string body;
    int answered;
    std::string_view says = "";
  } cases[] = {
      {403, "NSFW content", 403, "NSFW content"},
      {403, "no", 403},
      {402, "no credits", 500},
      {500, "", 500},
      {200, "{}", 500},
      {200, fmt::format(R"({{"operation_id":"{}"}})", std::string(1000, 'x')), 500},  // the job can't be recorded
  };
  // A provider's 403 stays a 403, but its 402 becomes a 500. The balance is checked after each
  // case, so a charge that was kept shows up at the case that caused it.
  for (const auto& [status, body, answered, says] : cases) {
    answer = {.status = status, .body = body};
    auto response = ask("mini", R"(,"prompt":"a den")", signed_in);
    EXPECT_EQ(response.status, answered) << body;
    EXPECT_THAT(response.body, HasSubstr(std::string(says)));
    EXPECT_EQ(balance(), 144) << body;
  }
  EXPECT_THAT(jobs(), IsEmpty());
}

}  // namespace
