#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/media.h"
#include "tests/testing/support.h"

namespace {

using testing::HasSubstr;

class MinimaxJobs : public Uploads {
 protected:
  MinimaxJobs() { server.state->internal_api_keys = {{"ours"}}; }

  void insert_job(std::string token, Columns columns = {}) {
    server.db.insert("generic_inference_jobs",
                     with_defaults(std::move(columns), {{"token", token},
                                                        {"job_type", "zentile_minimax_h3_ultra"},
                                                        {"inference_category", "video_generation"},
                                                        {"status", "pending"},
                                                        {"maybe_creator_user_token", ann}}));
  }
  void insert_paid_job(std::string token, std::string_view status,
                       std::string_view job_type = "zentile_minimax_h3_ultra") {
    auto charge = must(attempt_wallet_deduction_else_common_web_error(*server.state, ann, token, 30));
    insert_job(
        token,
        {{"status", status}, {"job_type", job_type}, {"maybe_wallet_ledger_entry_token", charge.ledger_entry_token}});
  }
  std::string credits() {  // banked and monthly ones
    return must(Transactor(server.db).fetch_one<std::string>(
        "SELECT CONCAT_WS(' ', banked_credits, monthly_credits) FROM wallets"));
  }
  http::Response post(std::string path, std::string body) {
    return server.ask("POST", "/v1/internal/minimax_jobs/" + path, as_worker, std::move(body));
  }
  http::Response report_success(std::string job, const Fields& fields, std::string bytes) {
    return send_form("/v1/internal/minimax_jobs/job/" + job + "/success", form_of(fields, File{"v", std::move(bytes)}),
                     as_worker);
  }
  std::string job(std::string_view token, std::string_view columns) {
    return must(Transactor(server.db).fetch_one<std::string>(
        fmt::format("SELECT JSON_ARRAY({}) FROM generic_inference_jobs WHERE token = ?", columns), token));
  }

  http::Headers as_worker{{"Authorization", "Bearer ours"}};
};

TEST_F(MinimaxJobs, AreOnlyForOurWorker) {
  insert_job("jinf_1");
  as_worker = {{"Authorization", "Bearer theirs"}};
  EXPECT_EQ(post("obtain_job", R"({"model":"minimax_h3_ultra"})").status, 401);
  EXPECT_EQ(post("job/jinf_1/failure", "{}").status, 401);
  EXPECT_EQ(report_success("jinf_1", {}, "x").status, 401);
}

TEST_F(MinimaxJobs, AreHandedOutOldestFirstAndOnce) {
  server.db.insert("prompts", {{"token", "prompt_1"},
                               {"prompt_type", "zentile_app"},
                               {"maybe_positive_prompt", "a fox"},
                               {"maybe_negative_prompt", "a dog"},
                               {"maybe_generation_mode", "keyframe"},
                               {"maybe_aspect_ratio", "square"},
                               {"maybe_resolution", "two_k"},
                               {"maybe_bitrate", "high"},
                               {"maybe_generate_audio", false},
                               {"maybe_duration_seconds", 6}});
  server.db.insert("prompt_context_items", {{"prompt_token", "prompt_1"},
                                            {"context_semantic_type", "vid_start_frame"},
                                            {"media_token", make_media_file(server.db, {}, MediaFileToken("m_fox"))}});
  insert_job("jinf_turbo", {{"job_type", "zentile_minimax_h3_turbo"}});
  insert_job("jinf_1", {{"maybe_prompt_token", "prompt_1"}});
  insert_job("jinf_2", {{"maybe_prompt_token", "prompt_gone"}});

  auto obtain = [&] { return post("obtain_job", R"({"model":"minimax_h3_ultra","worker_hostname":"gpu"})").body; };
  EXPECT_THAT(obtain(), testing::StartsWith(one_line(R"({"success":true,"maybe_job":{"job_token":"jinf_1",
      "model":"minimax_h3_ultra","maybe_prompt":{"prompt_token":"prompt_1","maybe_positive_prompt":"a fox",
      "maybe_negative_prompt":"a dog","maybe_generation_mode":"keyframe","maybe_aspect_ratio":"square",
      "maybe_resolution":"two_k","maybe_bitrate":"high","maybe_generate_audio":false,"maybe_duration_seconds":6,
      "media_references":[
      {"media_file_token":"m_fox","semantic_type":"vid_start_frame","media_links":{"cdn_url":")")));
  EXPECT_EQ(job("jinf_1", "status, assigned_worker"), R"(["started", "gpu"])");
  EXPECT_THAT(obtain(), HasSubstr(R"("jinf_2","model":"minimax_h3_ultra","maybe_prompt":null)"));
  EXPECT_EQ(obtain(), R"({"success":true,"maybe_job":null})");
}

TEST_F(MinimaxJobs, KeepTheFirstResult) {
  insert_job("jinf_1");
  insert_job("jinf_failed", {{"status", "complete_failure"}});
  insert_job("jinf_fal", {{"job_type", "fal_queue"}});
  auto video = make_media({"-f", "lavfi", "-i", "testsrc=size=80x60:duration=1"}, ".mp4");
  EXPECT_EQ(report_success("jinf_fal", {}, video).status, 404);
  EXPECT_THAT(report_success("jinf_failed", {}, video).body, HasSubstr("already in a terminal state"));
  EXPECT_THAT(report_success("jinf_1", {}, "").body, HasSubstr("empty video file"));
  EXPECT_THAT(report_success("jinf_1", {}, "words").body, HasSubstr("could not determine video mimetype"));

  auto first = report_success(
      "jinf_1", {{"height", "7"}, {"execution_duration_millis", "4294967296"}, {"inference_duration_millis", "9"}},
      video);
  EXPECT_THAT(first.body, HasSubstr(R"("maybe_duration_millis":1000,"maybe_width":80,"maybe_height":7})"));
  EXPECT_EQ(object(), video);
  EXPECT_EQ(newest("media_class, maybe_source_job_token, maybe_creator_user_token"),
            R"(["video", "jinf_1", "user_ann"])");
  EXPECT_EQ(job("jinf_1", "status, success_execution_millis, success_inference_execution_millis"),
            R"(["complete_success", null, 9])");
  EXPECT_EQ(thumbnails.wait_for_requests(2).size(), 2);

  auto token = first.body.substr(0, first.body.find(R"("maybe_)"));
  EXPECT_EQ(report_success("jinf_1", {}, video).body,
            token + R"("maybe_duration_millis":null,"maybe_width":null,"maybe_height":null})");
}

TEST_F(MinimaxJobs, RejectAResultIfTheyHaveFailedMeanwhile) {
  make_wallet(server.db, ann, 100);
  insert_paid_job("jinf_1", "started");
  auto video = make_media({"-f", "lavfi", "-i", "testsrc=size=80x60:duration=1"}, ".mp4");
  auto other_change = must(server.db.pool().begin());
  must(Transactor(other_change).execute("SELECT id FROM generic_inference_jobs FOR UPDATE"));
  std::jthread success(
      [&] { EXPECT_THAT(report_success("jinf_1", {}, video).body, HasSubstr("already in a terminal state")); });
  wait_for_blocked_statement(server.db);
  must(Transactor(other_change).execute("UPDATE generic_inference_jobs SET status = 'complete_failure'"));
  must(other_change.commit());
  success.join();
  EXPECT_EQ(must(Transactor(server.db).fetch_one<int>("SELECT COUNT(*) FROM media_files")), 0);
}

TEST_F(MinimaxJobs, AreRefundedWhenTheyFail) {
  make_wallet(server.db, ann, 100, {{"monthly_credits", 10}});
  for (auto [token, status] : {std::pair("jinf_1", "started"), {"jinf_done", "complete_success"}})
    insert_paid_job(token, status);
  for (std::string token : {"jinf_1", "jinf_1", "jinf_done"})
    EXPECT_EQ(post("job/" + token + "/failure", R"({"maybe_user_failure_reason":"out\nof\u0085£\t"})").status, 200);
  EXPECT_EQ(job("jinf_1", "status, failure_reason"), R"(["complete_failure", "out of £"])");
  EXPECT_EQ(job("jinf_done", "status"), R"(["complete_success"])");
  EXPECT_EQ(credits(), "70 10");
  EXPECT_EQ(post("job/jinf_none/failure", "{}").status, 404);
}

TEST_F(MinimaxJobs, AreRefundedWhenTheyAreStoppedBeforeAWorkerClaimsThem) {
  auto as_staff = server.signed_in(make_user(server.db, {.role = "mod"}));
  using Stop = std::function<int(const std::string&)>;  // returns the status of the response
  const Stop cancel = [&](auto& job) {
    return server.ask("DELETE", "/v1/jobs/job/" + job, server.signed_in(ann)).status;
  };
  const Stop kill = [&](auto&) {
    return server
        .ask("POST", "/moderation/jobs/kill_generic", as_staff,
             R"({"job_statuses":["pending","started"],"target":{"category":"video_generation"}})")
        .status;
  };
  struct Case {
    std::string token, status;
    Stop stop;
    std::string outcome, credits_left, job_type = "zentile_minimax_h3_ultra";
  };
  const Case cases[] = {
      {"jinf_1", "pending", cancel, R"(["cancelled_by_user"])", "100 10"},
      {"jinf_2", "started", cancel, R"(["cancelled_by_user"])", "80 0"},
      {"jinf_3", "pending", kill, R"(["cancelled_by_system"])", "100 10"},
      {"jinf_4", "started", kill, R"(["cancelled_by_system"])", "80 0"},
      // The provider continues with its jobs, so these are not refunded.
      {"jinf_5", "pending", cancel, R"(["cancelled_by_user"])", "80 0", "fal_queue"},
      {"jinf_6", "pending", kill, R"(["cancelled_by_system"])", "80 0", "fal_queue"},
  };
  make_wallet(server.db, ann, 100);
  for (const auto& [token, status, stop, outcome, credits_left, job_type] : cases) {
    must(Transactor(server.db).execute("UPDATE wallets SET banked_credits = 100, monthly_credits = 10"));
    insert_paid_job(token, status, job_type);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(stop(token), 200);
    EXPECT_EQ(job(token, "status"), outcome) << token;
    EXPECT_EQ(credits(), credits_left) << token;
  }

  // A job that can't be refunded goes on. Staff get an error, although the next job is cancelled.
  insert_paid_job("jinf_7", "pending");
  insert_job("jinf_8");
  must(Transactor(server.db).execute("DELETE FROM wallets"));
  const Stop fail = [&](auto& job) { return post("job/" + job + "/failure", "{}").status; };
  for (const auto& stop : {cancel, kill, fail}) EXPECT_EQ(stop("jinf_7"), 500);
  EXPECT_EQ(job("jinf_7", "status"), R"(["pending"])");
  EXPECT_EQ(job("jinf_8", "status"), R"(["cancelled_by_system"])");
}

TEST_F(MinimaxJobs, AreNotRefundedWhenTheyAreClaimedDuringTheirCancellation) {
  make_wallet(server.db, ann, 100);
  insert_paid_job("jinf_1", "pending");
  auto claim = must(server.db.pool().begin());
  must(Transactor(claim).execute("UPDATE generic_inference_jobs SET status = 'started'"));
  std::jthread user([&] { server.ask("DELETE", "/v1/jobs/job/jinf_1", server.signed_in(ann)); });
  wait_for_blocked_statement(server.db);
  must(claim.commit());
  user.join();
  EXPECT_EQ(job("jinf_1", "status"), R"(["cancelled_by_user"])");
  EXPECT_EQ(credits(), "70 0");
}

}  // namespace
