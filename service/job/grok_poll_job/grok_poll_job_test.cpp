/*
 * Runs the Grok poll job against a fake provider and checks job outcomes, stored files, alerts,
 * health and shutdown. The tests queue jobs with prepared answers through add_job, run a pass or
 * start a worker, and read the results back with outcome_of and files. For a failed job the
 * outcome names the failure category before the reason.
 */
#include "service/job/provider_poller/poller_fixture.h"
#include "tests/testing/health.h"

namespace {

using testing::AllOf, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class GrokPollJob : public PollerFixture {
 protected:
  GrokPollJob() : PollerFixture({"grok_poll_job", "grok_api", "GROK", "/v1/videos/"}) {}
  const std::string done = R"({"status":"done","video":{"url":"@/result","respect_moderation":true}})";
};

TEST_F(GrokPollJob, HandlesEachResponse) {
  const std::string failed = "complete_failure generation_failed Grok video ";
  const std::string moderated = "complete_failure model_rules_violation Grok video content moderated: ";
  // The position of a case is its job's id, and the checks below rely on the first three. Statuses
  // must match exactly, so completed and Done stay pending. Moderation is recognised by
  // respect_moderation being false or by words in the error such as safety, content policy,
  // disallowed or blocked, even with status 400, 403 or 404. An expired job keeps its own reason
  // although its message says safety, and a 500 stays pending although it carries an error
  // message.
  const std::tuple<int, std::string, std::string> cases[] = {
      {200, done, "complete_success .mp4"},
      {200, R"({"status":"in_progress","progress":42})", "pending"},
      {202, "", "pending"},
      {200, R"({"status":"completed"})", "pending"},
      {200, R"({"status":"done","video":{"url":"","respect_moderation":false}})", moderated + "no details"},
      {200, R"({"status":"done","video":{"respect_moderation":false}})", moderated + "no details"},
      {200, R"({"status":"done","video":{"respect_moderation":true}})", "pending"},
      {200, R"({"status":"Done","video":{"url":"@/result"}})", "pending"},
      {200, "<html>", "pending"},
      {429, "slow down", "pending"},
      {500, "oops", "pending"},
      {404, "", "pending"},
      {200, R"({"status":"failed"})", failed + "failed (unknown): no details"},
      {200, R"({"status":"failed","error":{"code":"c1"}})", failed + "failed (c1): no details"},
      {200, R"({"status":"expired","error":{"message":"safety"}})", failed + "failed (expired): video job expired"},
      {200, R"({"status":"failed","error":{"code":"c1","message":"m"},"video":{"respect_moderation":true}})",
       failed + "failed (c1): m"},
      {500, R"({"error":{"message":"m"},"video":{"respect_moderation":true}})", "pending"},
      {200, R"({"status":"failed","error":{"message":"Safety first"}})", moderated + "Safety first"},
      {200, R"({"status":"failed","error":{"code":"content_policy"}})", moderated + "no details"},
      {200, R"({"status":"failed","video":{"respect_moderation":false}})", moderated + "no details"},
      {400, R"({"code":7,"error":{"message":"content policy"}})", moderated + "content policy"},
      {400, R"({"error":{"message":"m"},"detail":"content_policy"})", moderated + "m"},
      {403, R"({"error":"disallowed"})", moderated + "disallowed"},
      {404, "Blocked by us", moderated + "no details"},
  };
  for (size_t i = 0; const auto& [status, answer, outcome] : cases) add_job(std::to_string(i++), status, answer);
  // Job 1 reports a progress of 42, while the empty 202 of job 2 has none and is logged with a
  // question mark.
  EXPECT_THAT(run_a_pass(std::size(cases)), AllOf(HasSubstr("for job jinf_1 still pending (42% progress)."),
                                                  HasSubstr("for job jinf_2 still pending (? progress).")));
  for (size_t i = 0; const auto& [status, answer, outcome] : cases)
    EXPECT_EQ(outcome_of(std::to_string(i++)), outcome) << answer;
  EXPECT_EQ(provider.requests()[0].headers.get("Authorization"), "Bearer our key");
  EXPECT_THAT(files(), ElementsAre("video mp4 video/mp4 3 video_gen zentile jinf_0"));
}

TEST_F(GrokPollJob, RaisesAnAlertAndKeepsTheJobWhenTheVideoCannotBeStored) {
  add_job("expired", 200, R"({"status":"done","video":{"url":"@/gone"}})");
  add_job("refused", 200, done);
  // Using the provider as storage endpoint makes the upload of refused fail after its download has
  // worked; expired already fails at the download.
  run_a_pass(2, {{"S3_COMPATIBLE_ENDPOINT_URL", provider.url()}},
             {"Grok API video download failed", "Grok API bucket upload failed"});
  // The job stays pending, so the alert has to name the job and its user.
  EXPECT_THAT(alerts.wait_for("video download failed"), AllOf(HasSubstr("jinf_expired"), HasSubstr("user_ann")));
  EXPECT_EQ(outcome_of("expired"), "pending");
  EXPECT_EQ(outcome_of("refused"), "pending");
  EXPECT_THAT(files(), IsEmpty());
}

TEST_F(GrokPollJob, FailsJobsAfterADayIfTheirVideoIsGone) {
  const std::string failed = "complete_failure generation_failed ";
  // A lost video and an unknown request get different reasons. A 401 leaves even a job from 2001
  // pending.
  const std::tuple<const char*, int, std::string, std::string> cases[] = {
      {"gone", 200, R"({"status":"done","video":{"url":"@/gone"}})", failed + "Result not found (likely expired)"},
      {"empty", 200, R"({"status":"done"})", failed + "Result not found (likely expired)"},
      {"unknown", 404, "", failed + "Grok video job not found (likely expired)"},
      {"refused", 401, "", "pending"},
  };
  for (const auto& [id, status, answer, outcome] : cases)
    add_job(id, status, answer, {{"created_at", "2001-01-01 00:00:00"}});
  run_a_pass(std::size(cases));
  for (const auto& [id, status, answer, outcome] : cases) EXPECT_EQ(outcome_of(id), outcome) << id;
}

TEST_F(GrokPollJob, StoresOneCopyEvenIfARowCannotBeWrittenAtFirst) {
  add_job("fox", 200, done);
  // Each condition fits the rows that exist, so the constraint can be added, but it rejects the
  // row that a completed job needs: first the new file, then the job's new status.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"media_files", "media_class = 'none'", "Grok API media file insert failed"},
      {"generic_inference_jobs", "status = 'pending'", "Grok poll job completion update failed"},
  };
  for (const auto& [table, condition, alert] : cases) {
    must(Transactor(db).execute(fmt::format("ALTER TABLE {} ADD CONSTRAINT stuck CHECK ({})", table, condition)));
    run_a_pass(1, {}, {alert});
    must(Transactor(db).execute(fmt::format("ALTER TABLE {} DROP CONSTRAINT stuck", table)));
    // In the second case the table accepts the file's row, yet none may remain when the job's
    // update fails, or a later pass would store a second copy.
    EXPECT_THAT(files(), IsEmpty());
  }
  run_a_pass(1);
  EXPECT_EQ(files().size(), 1u);
}

TEST_F(GrokPollJob, ReportsCompletedAndFailedJobsAtItsHealthEndpoint) {
  add_job("good", 200, done);
  // Three failed jobs against one completed job are enough for the endpoint to answer 500.
  for (auto id : {"a", "b", "c"}) add_job(id, 200, R"({"status":"failed"})");
  Health health;
  auto worker = start("3600000", {{"HTTP_BIND_ADDRESS", health.address}});
  EXPECT_TRUE(health.eventually_returns(500, R"("total_failure_count":3,"total_success_count":1)")) << worker->log();
}

TEST_F(GrokPollJob, FinishesOnlyTheCurrentJobBeforeItStops) {
  std::atomic<bool> may_answer = false;
  // Holds the answer back until the shutdown signal has been received, so that the stop falls into
  // the middle of a job.
  provider.answer("GET", "/v1/videos/slow", [&](auto&) {
    eventually([&] { return may_answer.load(); });
    return http::Response{.body = R"({"status":"failed"})"};
  });
  add_job("slow", 404, "");
  add_job("next", 404, "");
  auto worker = start();
  // The request must be under way before the stop is requested, or the worker could end without
  // having begun this job.
  ASSERT_TRUE(worker->wait_for_log("request_id=slow")) << worker->log();
  worker->ask_to_stop();
  EXPECT_TRUE(worker->wait_for_log("Received shutdown signal."));
  may_answer = true;
  EXPECT_EQ(worker->wait(), 0);
  EXPECT_THAT(outcome_of("slow"), HasSubstr("complete_failure"));
  // The job after the current one must not be started once the signal has arrived.
  EXPECT_EQ(outcome_of("next"), "pending");
}

}  // namespace
