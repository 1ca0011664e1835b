#include <gmock/gmock.h>

#include <regex>

#include "lib/random/random.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/stand_in.h"

namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::SizeIs;

struct Reply {
  bool success;
  std::string inference_job_token;
};

class GenerateTest : public testing::Test {
 protected:
  GenerateTest() {
    server.state->fal.base_url = fal.url();
    for (auto name : {"fox", "owl"}) insert_media(name, "png");
    insert_media("clip", "mp4");
    server.db.insert("wallets", {{"token", "wallet_ann"},
                                 {"owner_user_token", ann},
                                 {"wallet_namespace", "zentile"},
                                 {"banked_credits", 10'000},
                                 {"monthly_credits", 0}});
  }

  void insert_media(std::string name, std::string type) {
    server.db.insert("media_files", {{"token", "m_" + name},
                                     {"media_class", type == "png" ? "image" : "video"},
                                     {"media_type", type},
                                     {"origin_category", "upload"},
                                     {"origin_product_category", "unknown"},
                                     {"creator_set_visibility", "public"},
                                     {"public_bucket_directory_hash", name},
                                     {"maybe_public_bucket_extension", "." + type}});
  }

  // `fields` come after the idempotency token: ,"prompt":"a fox"
  http::Response ask(std::string_view path, std::string_view fields, http::Headers headers,
                     std::string token = generate_random_uuid()) {
    return server.ask("POST", fmt::format("/v1/generate/{}", path), std::move(headers),
                      fmt::format(R"({{"uuid_idempotency_token":"{}"{}}})", token, fields));
  }

  static http::Response accepted(std::string_view id) { return {.body = fmt::format(R"({{"request_id":"{}"}})", id)}; }

  // As text, with a dash for NULL.
  std::vector<std::string> rows(std::string_view columns, std::string_view table) {
    std::string values;
    for (auto column : comma_separated(columns)) values += fmt::format(", COALESCE({}, '-')", column);
    return must(Transactor(server.db).fetch_all<std::string>(
        fmt::format("SELECT CONCAT_WS(' '{}) FROM {} ORDER BY id", values, table)));
  }
  uint64_t balance() { return must(Transactor(server.db).fetch_one<uint64_t>("SELECT banked_credits FROM wallets")); }

  StandIn fal;
  TestServer server;
  UserToken ann = make_user(server.db);
  http::Headers signed_in = server.signed_in(ann);
};

TEST_F(GenerateTest, AsksFalForWhatTheClientWantsAndChargesForIt) {
  // Media addresses are shortened to the file's name.
  struct {
    std::string_view path, fields, fal_model, fal_input;
    uint64_t credits;
    std::string prompt;  // model, mode, aspect ratio, resolution, images, sound, seconds, text
    std::vector<std::string> context = {};
  } cases[] = {
      {"image/multi_function/nano_banana", R"(,"resolution":"four_k","num_images":"four")",
       "fal-ai/gemini-25-flash-image", R"({"prompt":"","num_images":4,"output_format":"png","aspect_ratio":"1:1"})", 16,
       "nano_banana text - - 4 - - -"},
      {"image/multi_function/nano_banana",
       R"(,"prompt":" a fox ","image_media_tokens":["m_owl","m_fox"])",
       "fal-ai/gemini-25-flash-image/edit",
       R"({"prompt":" a fox ","image_urls":["owl","fox"],"num_images":1,"output_format":"png","aspect_ratio":"1:1"})",
       4,
       "nano_banana edit - - - - -  a fox ",
       {"m_owl imgref", "m_fox imgref"}},
      {"image/multi_function/nano_banana_2", R"(,"resolution":"half_k","num_images":"three")", "fal-ai/nano-banana-2",
       R"({"prompt":"","aspect_ratio":"1:1","resolution":"0.5K","num_images":3,"safety_tolerance":"6",)"
       R"("output_format":"png"})",
       24, "nano_banana_2 text - - 3 - - -"},
      {"image/multi_function/nano_banana_2",
       R"(,"image_media_tokens":["m_fox"],"resolution":"two_k","aspect_ratio":"auto")",
       "fal-ai/nano-banana-2/edit",
       R"({"prompt":"","image_urls":["fox"],"aspect_ratio":"auto","resolution":"2K","num_images":1,)"
       R"("output_format":"png","safety_tolerance":"6"})",
       15,
       "nano_banana_2 edit auto two_k - - - -",
       {"m_fox imgref"}},
      {"image/multi_function/nano_banana_pro", R"(,"image_media_tokens":[],"aspect_ratio":"auto")",
       "fal-ai/nano-banana-pro",
       R"({"prompt":"","aspect_ratio":"1:1","resolution":"1K","num_images":1,"output_format":"png"})", 15,
       "nano_banana_pro text auto - - - - -"},
      {"image/multi_function/nano_banana_pro",
       R"(,"num_images":"four","resolution":"four_k","aspect_ratio":"twenty_one_by_nine")", "fal-ai/nano-banana-pro",
       R"({"prompt":"","aspect_ratio":"21:9","resolution":"4K","num_images":4,"output_format":"png"})", 120,
       "nano_banana_pro text wide_twenty_one_by_nine four_k 4 - - -"},

      {"video/multi_function/veo_3p1_fast",
       R"(,"prompt":"a fox","negative_prompt":"rain","seed":42,"enhance_prompt":false,"auto_fix":false)",
       "fal-ai/veo3.1/fast",
       R"({"prompt":"a fox","aspect_ratio":"16:9","duration":"6s","negative_prompt":"rain","enhance_prompt":true,)"
       R"("auto_fix":true,"resolution":"1080p","generate_audio":true})",
       90, "veo_3p1_fast text - - - 1 - a fox"},
      {"video/multi_function/veo_3p1_fast",
       R"(,"start_frame_image_media_token":"m_fox","duration":"eight_seconds","aspect_ratio":"auto",)"
       R"("resolution":"seven_twenty_p","generate_audio":false)",
       "fal-ai/veo3.1/fast/image-to-video",
       R"({"prompt":"","image_url":"fox","generate_audio":false,"duration":"8s","aspect_ratio":"auto",)"
       R"("resolution":"720p"})",
       80,
       "veo_3p1_fast keyframe auto - - 0 8 -",
       {"m_fox vid_start_frame"}},
      {"video/multi_function/veo_3p1_fast",
       R"(,"end_frame_image_media_token":"m_owl","start_frame_image_media_token":"m_fox","negative_prompt":"rain",)"
       R"("duration":"four_seconds","aspect_ratio":"nine_by_sixteen")",
       "fal-ai/veo3.1/fast/first-last-frame-to-video",
       R"({"prompt":"","first_frame_url":"fox","last_frame_url":"owl","generate_audio":true,"duration":"4s",)"
       R"("aspect_ratio":"9:16","resolution":"1080p"})",
       60,
       "veo_3p1_fast keyframe tall_nine_by_sixteen - - 1 4 -",
       {"m_fox vid_start_frame", "m_owl vid_end_frame"}},

      {"video/kling_1.6_pro_image_to_video",
       R"(,"media_file_token":"m_fox","end_frame_image_media_token":"m_owl","prompt":" run ")",
       "fal-ai/kling-video/v1.6/pro/image-to-video",
       R"({"image_url":"fox","tail_image_url":"owl","prompt":"run","aspect_ratio":"16:9","duration":"5"})", 48,
       "kling_1p6_pro keyframe - - - - - run"},
      {"video/kling_2.1_pro_image_to_video",
       R"(,"media_file_token":"m_fox","aspect_ratio":"square","duration":"ten_seconds")",
       "fal-ai/kling-video/v2.1/pro/image-to-video",
       R"({"image_url":"fox","prompt":"","aspect_ratio":"1:1","duration":"10"})", 90,
       "kling_2p1_pro keyframe square - - - 10 "},
      {"video/kling_2.1_master_image_to_video", R"(,"media_file_token":"m_fox","end_frame_image_media_token":"m_owl")",
       "fal-ai/kling-video/v2.1/master/image-to-video",
       R"({"image_url":"fox","prompt":"","aspect_ratio":"16:9","duration":"5"})", 140,
       "kling_2p1_master keyframe - - - - - "},
  };
  std::string id;
  for (const auto& c : cases) {
    SCOPED_TRACE(fmt::format("{} {}", c.path, c.fields));
    id = fmt::format("fal_{}", fal.requests().size());
    fal.answer("POST", fmt::format("/{}", c.fal_model), [&](const ReceivedRequest&) { return accepted(id); });
    auto before = balance();
    auto response = ask(c.path, c.fields, signed_in);
    ASSERT_EQ(response.status, 200) << response.body;
    EXPECT_EQ(before - balance(), c.credits);

    auto sent = fal.requests().back();
    EXPECT_EQ(sent.path, fmt::format("/{}", c.fal_model));
    EXPECT_EQ(std::regex_replace(sent.body, std::regex(R"(https?://[^"]*/([a-z]+)\.png)"), "$1"), c.fal_input);

    auto job = must(json::read<Reply>(response.body)).inference_job_token;
    EXPECT_EQ(
        rows("token, maybe_external_third_party_id, product_category, inference_category, status, "
             "maybe_creator_user_token, maybe_wallet_ledger_entry_token",
             "generic_inference_jobs")
            .back(),
        fmt::format("{} {} {} pending {} -", job, id,
                    c.path.starts_with("video") ? "fal_video video_generation" : "fal_image image_generation", ann));
    EXPECT_EQ(rows("maybe_model_type, maybe_generation_mode, maybe_aspect_ratio, maybe_resolution, maybe_batch_count, "
                   "maybe_generate_audio, maybe_duration_seconds, maybe_positive_prompt",
                   "prompts")
                  .back(),
              c.prompt);
    EXPECT_EQ(rows("media_token, context_semantic_type", "prompt_context_items"), c.context);
    must(Transactor(server.db).execute("DELETE FROM prompt_context_items"));
  }
}

TEST_F(GenerateTest, RefusesBeforeItCharges) {
  must(Transactor(server.db).execute("UPDATE wallets SET banked_credits = 14"));
  http::Headers nobody;
  const std::string pro = "image/multi_function/nano_banana_pro", veo = "video/multi_function/veo_3p1_fast",
                    kling = "video/kling_2.1_pro_image_to_video", master = "video/kling_2.1_master_image_to_video";
  const std::string trigger = R"(,"prompt":" SIWFIFE_dglsoln_iglijtp ")";
  struct {
    std::string path, fields;
    http::Headers headers;
    std::string token;
    int status;
    std::string answer;  // a part of it
  } cases[] = {
      // Messages of the reader name the endpoint's own record.
      {pro, R"(,"resolution":"half_k")", nobody, "", 400,
       "unknown variant `half_k`, expected one of `one_k`, `two_k`, `four_k` at line 1"},
      {veo, R"(,"resolution":4)", nobody, "", 400, "Json deserialize error: expected value"},
      // Families look at things in different orders.
      {pro, trigger, nobody, "bad", 402, "Payment Required"},
      {pro, "", nobody, "bad", 400, "idempotency token does not match the expected format"},
      {veo, "", nobody, "bad", 401, "Unauthorized"},
      {kling, "", signed_in, "bad", 400, "No media file token provided"},
      {kling, R"(,"media_file_token":"m_clip")", signed_in, "bad", 400, "Media file must be a JPG or PNG image"},
      {master, R"(,"media_file_token":"m_clip")", signed_in, "bad", 400, "idempotency token does not match"},
      // Media.
      {pro, R"(,"image_media_tokens":["m_fox","m_gone"])", signed_in, "", 400, "Not all media files could be found"},
      {veo, R"(,"end_frame_image_media_token":"m_owl")", signed_in, "", 400, "Media for end frame not found."},
      {kling, R"(,"media_file_token":"m_fox","end_frame_image_media_token":"m_fox")", signed_in, "", 400,
       "Media files found: 1, tokens provided: 2"},
      {master, R"(,"media_file_token":"m_gone")", signed_in, "", 404, "Not Found"},
      // Credits.
      {pro, "", signed_in, "", 402, "Payment Required"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(fmt::format("{} {}", c.path, c.fields));
    auto response = ask(c.path, c.fields, c.headers, c.token.empty() ? generate_random_uuid() : c.token);
    EXPECT_EQ(response.status, c.status);
    EXPECT_THAT(response.body, HasSubstr(c.answer));
  }
  auto short_list = server.ask("POST", "/v1/generate/" + pro, {}, R"(["token", null, null, null, null])");
  EXPECT_THAT(short_list.body,
              HasSubstr("invalid length 5, expected struct NanoBananaProMultiFunctionImageGenRequest with 6 elements"));
  EXPECT_EQ(balance(), 14);
  EXPECT_THAT(fal.requests(), IsEmpty());
}

// Whoever can't get a result doesn't pay for it.
TEST_F(GenerateTest, GivesCreditsBackWithoutAJob) {
  struct {
    std::string what;
    http::Response answer;
  } cases[] = {
      {"refused", {.status = 403, .body = R"({"detail":"User is locked. Reason: Exhausted balance."})"}},
      {"unreadable", {.body = "<html>"}},
      {"without an id", {.body = "{}"}},
      {"no row for it", accepted("fal_1")},
  };
  http::Response answer;
  fal.answer("POST", "/fal-ai/nano-banana-pro", [&](auto&) { return answer; });
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    answer = c.answer;
    auto token = generate_random_uuid();
    if (c.what == "no row for it") server.db.insert("generic_inference_jobs", {{"uuid_idempotency_token", token}});
    EXPECT_EQ(ask("image/multi_function/nano_banana_pro", "", signed_in, token).status, 500);
    EXPECT_EQ(balance(), 10'000);
    EXPECT_THAT(rows("token", "prompts"), IsEmpty());
    auto again = ask("image/multi_function/nano_banana_pro", "", signed_in, token);
    EXPECT_EQ(again.status, 400);
    EXPECT_THAT(again.body, HasSubstr("repeated idempotency token"));
  }
  EXPECT_THAT(fal.requests(), SizeIs(4));
  EXPECT_THAT(rows("entry_type", "wallet_ledger_entries"), SizeIs(8));
}

// The provider takes two seconds to accept a job. The server has far fewer database connections than requests.
TEST_F(GenerateTest, ManyAtOnceNeitherGetLostNorPayTwice) {
  constexpr size_t count = 200;
  std::atomic<int> accepted_jobs = 0;
  fal.answer("POST", "/fal-ai/nano-banana-pro", [&](const ReceivedRequest&) {
    runtime::sleep_for(std::chrono::seconds(2));
    return accepted(fmt::format("fal_{}", ++accepted_jobs));
  });
  server.state->mysql = mysql::Pool({.url = server.db.url(), .max_connections = 5});

  std::map<int, int> answers;
  runtime::Loop loop;
  size_t left = count;
  for (size_t i = 0; i < count; ++i)
    loop.spawn([&] {
      ++answers[ask("image/multi_function/nano_banana_pro", "", signed_in).status];
      if (--left == 0) loop.stop();
    });
  auto start = runtime::Clock::now();
  loop.run();
  EXPECT_LT(runtime::Clock::now() - start, std::chrono::seconds(20));

  EXPECT_THAT(answers, ElementsAre(std::pair(200, count)));
  EXPECT_EQ(balance(), 10'000 - count * 15);
  EXPECT_THAT(rows("token", "wallet_ledger_entries"), SizeIs(count));
  EXPECT_EQ(must(Transactor(server.db).fetch_one<int>(
                "SELECT COUNT(DISTINCT maybe_external_third_party_id) FROM generic_inference_jobs "
                "JOIN wallet_ledger_entries ON maybe_entity_ref = generic_inference_jobs.token")),
            count);
}

}  // namespace
