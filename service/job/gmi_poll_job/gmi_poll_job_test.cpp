/*
 * Runs the GMI Cloud poll job against a fake provider and checks the jobs, files, log lines and
 * health answers that result. The tests prepare jobs and answers with add_job, then let run_a_pass
 * handle them or start a worker and watch it. An outcome is one string that joins the job's status
 * with details such as the failure reason.
 */
#include "lib/time/time.h"
#include "service/job/provider_poller/poller_fixture.h"
#include "tests/testing/health.h"

namespace {

using testing::ElementsAre, testing::HasSubstr;

class GmiPollJob : public PollerFixture {
 protected:
  // The last argument is the path in front of the request id, so the job fox is polled at a path
  // that ends in requests/fox.
  GmiPollJob() : PollerFixture({"gmi_poll_job", "gmicloud", "GMICLOUD", "/api/v1/ie/requestqueue/apikey/requests/"}) {}

  static std::string answer(std::string_view status, std::string_view outcome = "null") {
    // Braces are doubled because fmt takes single ones as placeholders. The outcome is inserted as
    // raw JSON, so the default is a real null.
    return fmt::format(R"({{"request_id":"r","model":"m","status":"{}","outcome":{}}})", status, outcome);
  }
};

TEST_F(GmiPollJob, HandlesEachResponse) {
  // Statuses must match exactly, so FAILED in capitals leaves its job pending. A missing or
  // expired video does the same here; the next test shows when it becomes final.
  const std::tuple<const char*, int, std::string, const char*> cases[] = {
      {"done", 200, answer("success", R"({"video_url":"@/result","thumbnail_image_url":"@/cover.jpeg"})"),
       "complete_success .mp4"},
      {"failed", 200, answer("failed"), "complete_failure GmiCloud generation failed"},
      {"cancelled", 200, answer("cancelled"), "complete_failure GmiCloud generation failed"},
      {"running", 200, answer("processing"), "pending"},
      {"shouted", 200, answer("FAILED"), "pending"},
      {"empty", 200, answer("success"), "pending"},
      {"expired", 200, answer("success", R"({"video_url":"@/gone"})"), "pending"},
      {"refused", 401, "", "pending"},
      {"broken", 500, "oops", "pending"},
  };
  for (const auto& [id, status, body, outcome] : cases) add_job(id, status, body);
  // The key is padded on purpose: the header checked below must not contain the space or the line
  // break.
  auto log = run_a_pass(std::size(cases), {{"GMICLOUD_API_KEY", " our key\n"}}, {"GmiCloud video download failed"});
  for (const auto& [id, status, body, outcome] : cases) EXPECT_EQ(outcome_of(id), outcome) << id;
  EXPECT_EQ(provider.requests()[0].headers.get("Authorization"), "Bearer our key");
  // Only the job done stores anything, its cover and its video.
  EXPECT_THAT(files(), ElementsAre("image jpg image/jpeg 5 video_gen intermediate",
                                   "video mp4 video/mp4 3 video_gen jinf_done covered"));
  EXPECT_THAT(log, HasSubstr("for job jinf_refused: ApiSpecific(Unauthorized)"));
  EXPECT_THAT(log, HasSubstr("GmiCloud poll error: status=500 Internal Server Error, body=oops"));
}

TEST_F(GmiPollJob, FailsJobsAfterADayIfTheirVideoIsGone) {
  for (int status : {200, 400, 401, 403, 408, 410, 429, 503})
    provider.answer("GET", fmt::format("/{}", status), {.status = status});
  provider.answer("GET", "/page", {.headers = {{"Content-Type", "text/html; charset=utf-8"}}, .body = "<html>"});
  // The @ stands for the provider's address, so /400 leads to the answer prepared above.
  auto video_at = [&](std::string_view path) {
    return answer("success", fmt::format(R"({{"video_url":"@{}","thumbnail_image_url":"@/cover.jpeg"}})", path));
  };
  // The flag says whether the loss is final. A link that answers 403 or 410 is given up, while
  // 408, 429 and 503 may pass, and a 401 for the status request says nothing about the job.
  const std::tuple<std::string, int, std::string, bool> cases[] = {
      {"unknown", 404, "", true},
      {"deleted", 410, "", true},
      {"gone", 200, video_at("/gone"), true},
      {"link_400", 200, video_at("/400"), true},
      {"link_401", 200, video_at("/401"), true},
      {"link_403", 200, video_at("/403"), true},
      {"link_410", 200, video_at("/410"), true},
      {"web_page", 200, video_at("/page"), true},
      {"empty", 200, answer("success"), true},
      {"blank", 200, answer("success", R"({"video_url":""})"), true},
      {"slow", 200, video_at("/408"), false},
      {"busy", 200, video_at("/429"), false},
      {"hollow", 200, video_at("/200"), false},
      {"down", 200, video_at("/503"), false},
      {"refused", 401, "", false},
      {"broken", 500, "", false},
  };
  // Each case runs twice, as a job from 2001 and as one that is 23 hours old. The younger one is
  // still within its day and must stay pending, so the 16 cases make 32 jobs.
  for (const auto& [id, status, body, is_lost] : cases) {
    add_job(id, status, body, {{"created_at", "2001-01-01 00:00:00"}});
    add_job("new_" + id, status, body, {{"created_at", utc_now() - std::chrono::hours(23)}});
  }
  run_a_pass(2 * std::size(cases));
  for (const auto& [id, status, body, is_lost] : cases) {
    EXPECT_EQ(outcome_of(id), is_lost ? "complete_failure Result not found (likely expired)" : "pending") << id;
    EXPECT_EQ(outcome_of("new_" + id), "pending") << id;
  }
  // A cover must not be stored for a video that can't be had.
  EXPECT_THAT(files(), testing::IsEmpty());
}

TEST_F(GmiPollJob, IsUnhealthyWhileAllStatusRequestsFail) {
  add_job("fox", 401, "");
  add_job("owl", 401, "");
  Health health;
  auto worker = start("10", {{"HTTP_BIND_ADDRESS", health.address}, {"GMICLOUD_POLL_INTERVAL_FAILURE_MILLIS", "10"}});
  EXPECT_TRUE(health.eventually_returns(500)) << worker->log();
  // A 404 isn't a failure, because GMI Cloud may not know a new job yet.
  provider.answer("GET", "/api/v1/ie/requestqueue/apikey/requests/fox", {.status = 404});
  // One request that doesn't fail is enough to be healthy again, although owl still gets a 401.
  EXPECT_TRUE(health.eventually_returns(200)) << worker->log();
}

TEST_F(GmiPollJob, ContinuesAfterAFailedPass) {
  // MySQL's information_schema can be connected to but has no jobs table, so it is the query that
  // fails.
  auto without_tables = db.url().substr(0, db.url().rfind('/')) + "/information_schema";
  auto worker = start("3600000", {{"MYSQL_URL", without_tables}, {"GMICLOUD_POLL_INTERVAL_FAILURE_MILLIS", "10"}});
  constexpr auto line = "Error in poll iteration: error querying pending gmi poll jobs: ";
  EXPECT_TRUE(eventually([&] {
    auto log = worker->log();
    // The two positions differ once the line occurs twice, which takes a second pass.
    return log.find(line) != log.rfind(line);
  })) << worker->log();
  EXPECT_EQ(worker->stop(), 0);
}

}  // namespace
