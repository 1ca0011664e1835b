#include <gmock/gmock.h>

#include "lib/random/random.h"
#include "service/web/lumora_web/testing/partner_site.h"
#include "tests/testing/support.h"

namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class Seedance2p0Test : public testing::Test {
 protected:
  Seedance2p0Test() {
    site.answer("POST", "/api/trpc/workflow.runTask",
                [this](const ReceivedRequest& call) { return answers.at(std::string(*call.headers.get("Cookie"))); });
    make_wallet(server.db, ann, 5000);
  }

  static http::Response accepted(std::string_view ids) {
    return PartnerSite::batch(fmt::format(R"({{"taskId":"t","violationWarning":false,{}}})", ids));
  }
  http::Response ask(std::string_view fields, std::string token = generate_random_uuid()) {
    return server.ask("POST", "/v1/generate/video/multi_function/seedance_2p0", server.signed_in(ann),
                      fmt::format(R"({{"uuid_idempotency_token":"{}"{}}})", token, fields));
  }
  uint64_t spent() {
    return 5000 - must(Transactor(server.db).fetch_one<uint64_t>("SELECT banked_credits FROM wallets"));
  }
  std::vector<std::string> rows(std::string_view columns, std::string_view table) {
    return must(Transactor(server.db).fetch_all<std::string>(
        fmt::format("SELECT CONCAT_WS(' ', {}) FROM {} ORDER BY id", columns, table)));
  }
  std::vector<std::string> jobs() { return rows("job_type, maybe_external_third_party_id", "generic_inference_jobs"); }

  std::map<std::string, http::Response> answers{{"regular", accepted(R"("orderId":"o1")")}};
  TestServer server;
  PartnerSite site{server};
  UserToken ann = make_user(server.db);
};

TEST_F(Seedance2p0Test, OrdersABatchWithCopiesOfItsMedia) {
  site.make_media("fox", ".jpg");
  site.make_media("run", ".mp4");
  site.make_media("bark", ".wav");
  server.db.insert("characters", {{"token", "character_1"}, {"is_active", true}, {"vezero_character_id", "c1"}});
  server.db.insert("characters", {{"token", "character_2"}, {"is_active", false}, {"vezero_character_id", "c2"}});
  answers["regular"] = accepted(R"("orderId":"o1","orderIds":["o1","o2","o3","o4"])");
  auto token = generate_random_uuid();
  auto fields = R"(,"prompt":"a fox","reference_image_media_tokens":["m_fox"],"reference_video_media_tokens":["m_run"],
      "reference_audio_media_tokens":["m_bark"],"reference_character_tokens":["character_2","character_1"],
      "aspect_ratio":"standard4x3","output_resolution":"ten_eighty_p","duration_seconds":200,"batch_count":"four")";

  auto response = ask(fields, token);
  auto tokens = rows("token", "generic_inference_jobs");
  ASSERT_EQ(tokens.size(), 4) << response.body;
  EXPECT_EQ(response.body, fmt::format(R"({{"success":true,"inference_job_token":"{}","all_inference_job_tokens":{}}})",
                                       tokens[0], json::write(tokens)));
  EXPECT_EQ(spent(), 3066);
  EXPECT_EQ(site.calls_of("runTask").at(0).body, one_line(R"({"0":{"json":{"businessType":"wan22-video-generation",
      "apiParams":{"prompt":"a fox","resolution":"960x720","contentMode":"normal","model":"seedance-20","duration":"15s",
      "mode":"reference","outputResolution":"1080p","characterIds":["c1"],
      "uploadedUrls":["https://partner/copy/2","https://partner/copy/1"],"audioUrls":["https://partner/copy/3"],
      "batchCount":4}}}})"));
  EXPECT_EQ(site.calls_of("/copy/2").at(0).body, "run");
  EXPECT_EQ(jobs().back(), "seedance2pro_queue o4");
  EXPECT_THAT(rows("maybe_generation_mode, maybe_aspect_ratio, maybe_duration_seconds, maybe_batch_count", "prompts"),
              ElementsAre("reference wide_four_by_three 200 4"));
  EXPECT_THAT(rows("media_token, context_semantic_type", "prompt_context_items"),
              ElementsAre("m_fox imgref", "m_run vidref", "m_bark audioref"));
  EXPECT_THAT(rows("debug_log_type", "debug_logs"), ElementsAre("http_request", "vezero_request"));

  EXPECT_THAT(ask(fields, token).body, HasSubstr("repeated idempotency token"));
  EXPECT_EQ(spent(), 3066);
}

TEST_F(Seedance2p0Test, ChargesWhatItOrders) {
  std::pair<std::string, uint64_t> cases[] = {
      {"", 93},
      {R"(,"duration_seconds":0,"reference_video_media_tokens":[])", 74},
      {R"(,"output_resolution":"four_eighty_p")", 39},
      {R"(,"output_resolution":"ten_eighty_p","duration_seconds":15,"batch_count":"four")", 2798}};
  for (const auto& [fields, price] : cases) {
    auto before = spent();
    answers["regular"] = accepted(fmt::format(R"("orderId":"o{}")", price));
    EXPECT_EQ(ask(fields).status, 200);
    EXPECT_EQ(spent() - before, price) << fields;
  }
}

TEST_F(Seedance2p0Test, RecordsTheAccountThatTookTheOrder) {
  must(Transactor(server.db).execute("UPDATE users SET maybe_feature_flags = 'sd_wl'"));
  answers["whitelist"] = accepted(R"("orderId":"w1")");
  EXPECT_EQ(ask("").status, 200);
  answers["whitelist"] = {.status = 500};
  EXPECT_EQ(ask("").status, 200);
  answers["regular"] = {.status = 500};
  EXPECT_EQ(ask("").status, 500);
  EXPECT_THAT(jobs(), ElementsAre("seedance2pro_alt_queue w1", "seedance2pro_queue o1"));
  EXPECT_EQ(spent(), 2 * 93);
}

TEST_F(Seedance2p0Test, PagesOnceForAFailureThatIsNotTheCallers) {
  std::vector<std::string> titles;
  auto& pager = server.state->pager;
  pager = Pager({}, [&](const PagerSettings&, const NotificationDetails& alert) -> Result<void> {
    if (alert.title == "last") pager.shutdown_worker();
    else titles.push_back(alert.title);
    return {};
  });
  answers["regular"] = PartnerSite::batch(R"({"taskId":"t","orderId":"o","violationWarning":true})");
  EXPECT_EQ(ask("").status, 400);
  answers["regular"] = answers["whitelist"] = {.status = 500};
  EXPECT_EQ(ask("").status, 500);
  must(Transactor(server.db).execute("UPDATE users SET maybe_feature_flags = 'sd_wl'"));
  EXPECT_EQ(ask("").status, 500);
  pager.enqueue_page({.title = "last"});
  pager.run_worker();
  EXPECT_THAT(titles,
              ElementsAre("Seedance 2.0 generation failed", "Seedance 2.0 generation failed (whitelist + fallback)"));
  EXPECT_EQ(spent(), 0);
}

TEST_F(Seedance2p0Test, ChargesNothingForFailedVideos) {
  site.make_media("fox", ".jpg");
  EXPECT_EQ(server.ask("POST", "/v1/generate/video/multi_function/seedance_2p0", {}, R"({"uuid_idempotency_token":""})")
                .status,
            401);
  EXPECT_THAT(ask(fmt::format(R"(,"prompt":"{}")", std::string(10001, 'x'))).body, HasSubstr("Prompt is too long"));
  EXPECT_EQ(ask(R"(,"start_frame_media_token":"m_fox","end_frame_media_token":"m_owl")").status, 400);
  EXPECT_THAT(site.requests(), IsEmpty());

  answers["regular"] = PartnerSite::batch(R"({"taskId":"t","orderId":"o","violationWarning":true})");
  EXPECT_THAT(ask(R"(,"start_frame_media_token":"m_fox")").body, HasSubstr("flagged as a content violation"));
  EXPECT_THAT(site.calls_of("runTask").at(0).body,
              HasSubstr(R"("keyframe","outputResolution":"720p","uploadedUrls":["https://partner/copy/1"])"));
  EXPECT_EQ(rows("debug_log_type", "debug_logs").back(), "backend_failure");
  answers["regular"] = accepted(fmt::format(R"("orderId":"{}")", std::string(1000, 'x')));  // can't be recorded
  EXPECT_EQ(ask("").status, 500);
  EXPECT_EQ(spent(), 0);
  EXPECT_THAT(jobs(), IsEmpty());
}

}  // namespace
