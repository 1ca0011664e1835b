/*
 * Runs prompts through insertion and both ways of reading them, one by token and many in a batch,
 * against a test database. The first test fills in the settings and compares the JSON of what each
 * read returns, so a lost or altered column shows up as a text difference. The second leaves
 * settings out, and the third writes rows directly to show how the two reads differ on values they
 * can't parse.
 */
#include "schema/database/mysql_queries/queries/prompts/prompts.h"

#include <gmock/gmock.h>

#include "lib/json/json.h"
#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

// GoogleTest builds a new fixture for each test, so no test shares its TestDatabase object with
// another.
class PromptsTest : public testing::Test {
 protected:
  TestDatabase db;
};

TEST_F(PromptsTest, AreStoredWithAllTheirSettings) {
  // A second row with a generated token. A read that ignored its token filter would now find two
  // prompts.
  must(insert_prompt(db, {.creator_ip_address = "10.0.0.9"}));
  const PromptToken token("prompt_1");
  // Several values probe limits: the spaces around " a cat " must survive, 255 is the largest
  // unsigned 8-bit number, 4,000,000,000 is above the signed 32-bit maximum of 2,147,483,647, and
  // a stored false must not turn into null.
  EXPECT_EQ(must(insert_prompt(db, {.token = token,
                                    .prompt_type = PromptType::ComfyUi,
                                    .maybe_creator_user_token = UserToken("user_ann"),
                                    .maybe_model_type = CommonModelType::Sora2,
                                    .maybe_generation_provider = GenerationProvider::Fal,
                                    .maybe_positive_prompt = " a cat ",
                                    .maybe_negative_prompt = "a dog",
                                    .maybe_generation_mode = CommonGenerationMode::Keyframe,
                                    .maybe_aspect_ratio = CommonAspectRatio::Square,
                                    .maybe_resolution = CommonResolution::TwoK,
                                    .maybe_bitrate = CommonBitrate::High,
                                    .maybe_batch_count = 255,
                                    .maybe_generate_audio = false,
                                    .maybe_duration_seconds = 4'000'000'000,
                                    .maybe_other_args = PromptInnerPayload{.strength = 0.5f},
                                    .creator_ip_address = "10.0.0.1"})),
            token);
  // Fixes the creation time, which would otherwise differ on each run and make the JSON impossible
  // to compare.
  must(Transactor(db).execute("UPDATE prompts SET created_at = '2024-05-01 12:00:00'"));
  EXPECT_EQ(json::write(must(get_prompt(db, token))),
            R"({"token":"prompt_1","prompt_type":"comfy_ui","maybe_model_type":"sora_2",)"
            R"("maybe_generation_provider":"fal","maybe_creator_user_token":"user_ann",)"
            R"("maybe_positive_prompt":" a cat ","maybe_negative_prompt":"a dog","maybe_other_args":{"st":0.5},)"
            R"("maybe_generation_mode":"keyframe","maybe_aspect_ratio":"square","maybe_resolution":"two_k",)"
            R"("maybe_bitrate":"high","maybe_batch_count":255,"maybe_generate_audio":false,)"
            R"("maybe_duration_seconds":4000000000,"creator_ip_address":"10.0.0.1",)"
            R"("created_at":"2024-05-01T12:00:00Z"})");
  // A repeated token yields one prompt, and an unknown token is left out without an error, so
  // results can't be matched to the requested tokens by position.
  auto batch = must(batch_get_prompts(db, {token, token, PromptToken("prompt_none")}));
  ASSERT_THAT(batch, SizeIs(1));
  // Unlike the single read, the batch leaves out the creator's user token, the other arguments and
  // the IP address.
  EXPECT_EQ(json::write(batch[0]),
            R"({"token":"prompt_1","prompt_type":"comfy_ui","maybe_model_type":"sora_2",)"
            R"("maybe_generation_provider":"fal","maybe_positive_prompt":" a cat ","maybe_negative_prompt":"a dog",)"
            R"("maybe_generation_mode":"keyframe","maybe_aspect_ratio":"square","maybe_resolution":"two_k",)"
            R"("maybe_bitrate":"high","maybe_batch_count":255,"maybe_generate_audio":false,)"
            R"("maybe_duration_seconds":4000000000,"created_at":"2024-05-01T12:00:00Z"})");
  // An unknown token is a successful read with an empty optional: must() unwraps the result, and
  // the check is on the optional inside.
  EXPECT_FALSE(must(get_prompt(db, PromptToken("prompt_none"))));
  EXPECT_THAT(must(batch_get_prompts(db, {})), IsEmpty());
}

TEST_F(PromptsTest, AbsentSettingsAreStoredAsNull) {
  // Without a token or type, the insert generates a token and the type comes out as ZentileApp.
  auto token = must(insert_prompt(db, {.creator_ip_address = "10.0.0.1"}));
  EXPECT_TRUE(token.text.starts_with("prompt_"));
  auto prompt = must(get_prompt(db, token));
  EXPECT_EQ(prompt->prompt_type, PromptType::ZentileApp);
  EXPECT_FALSE(prompt->maybe_other_args);
  EXPECT_FALSE(prompt->maybe_positive_prompt);
  // A payload that is present but has nothing set is stored as "{}", which keeps it distinct from
  // an absent payload.
  token = must(insert_prompt(db, {.maybe_other_args = PromptInnerPayload{}}));
  EXPECT_EQ(must(Transactor(db).fetch_one<std::string>("SELECT maybe_other_args FROM prompts WHERE token = ?", token)),
            "{}");
}

TEST_F(PromptsTest, OnlyBatchReadsTolerateUnknownSettings) {
  const PromptToken old("prompt_old"), broken("prompt_broken"), odd("prompt_odd");
  // Inserted directly, because the enum and payload types of insert_prompt can't express these
  // values.
  db.insert("prompts", {{"token", old}, {"prompt_type", "comfy_ui"}, {"maybe_model_type", "gone"}});
  db.insert("prompts", {{"token", broken}, {"prompt_type", "comfy_ui"}, {"maybe_other_args", "{"}});
  db.insert("prompts", {{"token", odd}, {"prompt_type", "odd"}});
  // There is no must() here, so this checks that the read itself fails, not that the prompt is
  // missing.
  EXPECT_FALSE(get_prompt(db, old));
  EXPECT_FALSE(get_prompt(db, broken));
  auto batch = must(batch_get_prompts(db, {old, broken}));
  ASSERT_THAT(batch, SizeIs(2));
  // The unknown model "gone" is read as absent. The malformed JSON of the other row does no harm,
  // because the batch doesn't return that column.
  EXPECT_FALSE(batch[0].maybe_model_type || batch[1].maybe_model_type);
  // The prompt type is not optional, so one unknown type fails the whole batch, including the row
  // that could be read above.
  EXPECT_FALSE(batch_get_prompts(db, {old, odd}));
}

}  // namespace
}  // namespace mysql_queries
