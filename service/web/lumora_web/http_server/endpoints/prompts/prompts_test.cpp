#include <gmock/gmock.h>

#include "lib/json/json.h"
#include "schema/database/mysql_queries/stored_credential.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/support.h"

namespace {

using testing::HasSubstr, testing::Not;

class PromptsTest : public testing::Test {
 protected:
  PromptsTest() { server.state->media_host = {"https://cdn", false}; }

  std::string get(std::string path, http::Headers headers = {}) {
    auto response = server.ask("GET", "/v1/" + path, std::move(headers));
    return response.status == 200 ? response.body : fmt::format("{}", response.status);
  }
  void insert_prompt(std::string_view token, Columns columns = {}) {
    server.db.insert("prompts", with_defaults(std::move(columns), {{"token", token},
                                                                   {"prompt_type", "zentile_app"},
                                                                   {"created_at", "2024-05-01 12:00:00"}}));
  }
  void add_context(std::string_view prompt, std::initializer_list<std::string_view> types) {
    for (auto type : types)
      server.db.insert("prompt_context_items",
                       {{"prompt_token", prompt}, {"media_token", "m_1"}, {"context_semantic_type", type}});
  }

  TestServer server;
};

TEST_F(PromptsTest, PrivateAndDeletedImagesAreOnlyShownToTheirCreatorAndStaff) {
  auto ann = make_user(server.db), ben = make_user(server.db);
  server.db.insert("api_keys", {{"owner_user_token", ann}, {"api_key", mysql_queries::stored_credential("key_ann")}});
  make_media_file(server.db, {{"maybe_creator_user_token", ann}}, MediaFileToken("m_1"));
  insert_prompt("prompt_1");
  add_context("prompt_1", {"imgref"});
  insert_prompt("prompt_2", {{"maybe_other_args", R"({"gi":"m_1"})"}, {"maybe_creator_user_token", ben}});
  const std::pair<http::Headers, bool> viewers[] = {{{}, false},
                                                    {{{"Cookie", "session=x"}}, false},
                                                    {{{"Authorization", "Bearer nonsense"}}, false},
                                                    {server.signed_in(make_user(server.db)), false},
                                                    {server.signed_in(ann), true},
                                                    {{{"Authorization", "Bearer key_ann"}}, true},
                                                    {server.signed_in(make_user(server.db, {.role = "admin"})), true}};
  for (auto state : {"creator_set_visibility = 'private'", "creator_set_visibility = 'hidden', user_deleted_at = NOW()",
                     "user_deleted_at = NULL, mod_deleted_at = NOW()"}) {
    must(Transactor(server.db).execute(fmt::format("UPDATE media_files SET {}", state)));
    for (const auto& [who, is_shown] : viewers)
      for (auto path : {"prompts/prompt_1", "prompt/batch?tokens=prompt_1", "prompts/prompt_2"})
        EXPECT_EQ(get(path, who).contains("m_1"), is_shown) << path << ", " << state;
    EXPECT_THAT(get("prompts/prompt_2", server.signed_in(ben)), HasSubstr("m_1"));
  }
  // Staff who may delete results see deleted images, but not private ones.
  server.db.insert("user_roles", {{"slug", "cleaner"}, {"can_delete_other_users_tts_results", true}});
  auto cleaner = server.signed_in(make_user(server.db, {.role = "cleaner"}));
  EXPECT_THAT(get("prompts/prompt_1", cleaner), HasSubstr("m_1"));
  must(Transactor(server.db).execute("UPDATE media_files SET creator_set_visibility = 'private'"));
  EXPECT_THAT(get("prompts/prompt_1", cleaner), Not(HasSubstr("m_1")));
  must(
      Transactor(server.db).execute("UPDATE media_files SET creator_set_visibility = 'hidden', mod_deleted_at = NULL"));
  EXPECT_THAT(get("prompts/prompt_2"), HasSubstr(R"("maybe_global_ipa_image_token":"m_1")"));
}

TEST_F(PromptsTest, ShowTheSettingsOfAGeneration) {
  make_media_file(server.db, {{"public_bucket_directory_hash", "ab"}}, MediaFileToken("m_1"));
  insert_prompt("prompt_1", {{"maybe_model_type", "sora_2"},
                             {"maybe_generation_provider", "fal"},
                             {"maybe_positive_prompt", "a fox"},
                             {"maybe_batch_count", 2},
                             {"maybe_duration_seconds", 8},
                             {"maybe_other_args", R"({"sn":"unheard_of","fd":true,"d":1500,"wip":"w.json","fs":2})"}});
  insert_prompt("prompt_2");
  add_context("prompt_1", {"vidref", "imgmask"});
  add_context("prompt_2", {"imgsrc", "audioref"});

  const std::string settings = one_line(R"(
      "maybe_model_type":"sora_2","maybe_model_class":"video","maybe_generation_provider":"fal",
      "maybe_positive_prompt":"a fox","maybe_negative_prompt":null,"maybe_generation_mode":null,
      "maybe_aspect_ratio":null,"maybe_resolution":null,"maybe_bitrate":null,"maybe_batch_count":2,
      "maybe_generate_audio":null,"maybe_duration_seconds":8,"maybe_context_images":[)");
  const std::string links = R"("media_links":{"cdn_url":"https://cdn/media/a/ab/file.bin",)"
                            R"("maybe_thumbnail_template":null,"maybe_video_previews":null}})";
  const std::string reference = R"({"media_token":"m_1","semantic":"vid_ref",)" + links;
  const std::string mask = R"({"media_token":"m_1","semantic":"imgmask",)" + links;
  auto expected = R"({"success":true,"prompt":{"token":"prompt_1","prompt_type":"zentile_app",)" + settings +
                  reference + "," + mask + one_line(R"(
      ],"maybe_travel_prompt":null,"maybe_style_name":null,"maybe_inference_duration_millis":1500,
      "maybe_strength":null,"maybe_frame_skip":2,"used_face_detailer":true,"used_upscaler":false,
      "lipsync_enabled":false,"lcm_disabled":false,"use_cinematic":false,"maybe_global_ipa_image_token":null,
      "maybe_moderator_fields":null,"created_at":"2024-05-01T12:00:00Z"}})");
  EXPECT_EQ(get("prompts/prompt_1"), expected);
  EXPECT_EQ(get("prompts/prompt_1", server.signed_in(make_user(server.db))), expected);
  EXPECT_THAT(get("prompts/prompt_1", server.signed_in(make_user(server.db, {.role = "admin"}))), HasSubstr(one_line(R"(
      "maybe_moderator_fields":{"maybe_inference_duration_millis":1500,"main_ipa_workflow":"w.json",
      "face_detailer_workflow":null,"upscaler_workflow":null})")));
  EXPECT_EQ(get("prompts/prompt_none"), "404");

  // The batch omits source images, masks and audio references.
  EXPECT_EQ(get("prompt/batch?tokens=prompt_1&tokens=+prompt_1+&tokens=+&tokens=prompt_none"),
            R"({"success":true,"prompts":[{"token":"prompt_1",)" + settings + reference +
                R"(],"created_at":"2024-05-01T12:00:00Z"}]})");
  EXPECT_THAT(get("prompt/batch?tokens=prompt_2"), HasSubstr(R"("maybe_context_images":null)"));
}

TEST_F(PromptsTest, ABatchContainsAtMostAHundred) {
  std::string query = "prompt/batch?tokens=0&tokens=0";
  for (int i = 1; i < 100; ++i) query += fmt::format("&tokens={}", i);
  EXPECT_EQ(get(query), R"({"success":true,"prompts":[]})");
  EXPECT_EQ(get(query + "&tokens=+0"), "400");
  EXPECT_EQ(get("prompt/batch"), "400");
}

TEST_F(PromptsTest, ABatchTruncatesTextsThatAreLongerThanUsual) {
  const std::string usual(65'536, 'a'), longer = usual + "a";
  insert_prompt("prompt_1", {{"maybe_positive_prompt", usual}, {"maybe_negative_prompt", longer}});
  EXPECT_THAT(get("prompts/prompt_1"), HasSubstr(fmt::format(R"("{}","maybe_negative_prompt":"{}")", usual, longer)));
  EXPECT_THAT(get("prompt/batch?tokens=prompt_1"),
              HasSubstr(fmt::format(R"("{}","maybe_negative_prompt":"{}")", usual, usual.substr(0, 16'384))));
}

TEST_F(PromptsTest, ClientsStoreTheirOwn) {
  auto create = [&](std::string body, http::Headers headers = {}) {
    headers.set("X-Forwarded-For", "1.2.3.4");
    auto response = server.ask("POST", "/v1/prompts/create", std::move(headers), std::move(body));
    return fmt::format("{} {}", response.status, response.body);
  };
  auto newest = [&] {
    return must(Transactor(server.db).fetch_one<std::string>(R"(
        SELECT CONCAT_WS('|', token, prompt_type, IFNULL(maybe_creator_user_token, 'NULL'), maybe_positive_prompt,
          IFNULL(maybe_negative_prompt, 'NULL'), IFNULL(maybe_model_type, 'NULL'), IFNULL(maybe_batch_count, 'NULL'),
          creator_ip_address)
        FROM prompts ORDER BY id DESC LIMIT 1)"));
  };
  auto ann = make_user(server.db);
  auto created = create(R"({"uuid_idempotency_token":"1","positive_prompt":"  ","negative_prompt":" rain ",)"
                        R"("model_type":"sora_2","generation_provider":"fal","maybe_generation_mode":"keyframe",)"
                        R"("maybe_aspect_ratio":"wide","maybe_resolution":"two_k","maybe_batch_count":3,)"
                        R"("maybe_generate_audio":true,"maybe_duration_seconds":8,"more":1})",
                        server.signed_in(ann));
  auto row = newest(), token = row.substr(0, row.find('|'));
  EXPECT_EQ(created, fmt::format(R"(200 {{"success":true,"prompt_token":"{}"}})", token));
  EXPECT_THAT(row, HasSubstr(fmt::format("|zentile_app|{}||rain|sora_2|3|1.2.3.4", ann)));
  EXPECT_THAT(get("prompts/" + token), HasSubstr(one_line(R"(
      "maybe_model_type":"sora_2","maybe_model_class":"video","maybe_generation_provider":"fal",
      "maybe_positive_prompt":"","maybe_negative_prompt":"rain","maybe_generation_mode":"keyframe",
      "maybe_aspect_ratio":"wide","maybe_resolution":"two_k","maybe_bitrate":null,"maybe_batch_count":3,
      "maybe_generate_audio":true,"maybe_duration_seconds":8,)")));

  EXPECT_THAT(create(R"({"uuid_idempotency_token":"1","positive_prompt":"again"})"),
              HasSubstr("invalid idempotency token"));
  EXPECT_EQ(newest(), row);
  EXPECT_THAT(create(R"({"uuid_idempotency_token":"2","positive_prompt":"a fox"})"), HasSubstr("200"));
  EXPECT_THAT(newest(), HasSubstr("|zentile_app|NULL|a fox|NULL|NULL|NULL|1.2.3.4"));
  for (auto body : {R"({"positive_prompt":"a fox"})", R"({"uuid_idempotency_token":"3","model_type":"none"})"})
    EXPECT_THAT(create(body), HasSubstr("400"));
}

}  // namespace
