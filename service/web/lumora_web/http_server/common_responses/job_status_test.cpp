/*
 * Tests the progress estimate on records built in memory, without a database. The first test
 * covers job states and fixed durations, the second the workflows whose duration follows from
 * their clip. Start and clock are both set by the helper, so the results don't depend on when the
 * tests run.
 */
#include "service/web/lumora_web/http_server/common_responses/job_status.h"

#include <gtest/gtest.h>

using std::chrono::seconds;
using enum InferenceCategory;
using enum JobStatusPlus;

static const DateTime noon = std::chrono::sys_days(std::chrono::year(2024) / 5 / 1) + std::chrono::hours(12);

// All other members are value-initialized, so there are no stored arguments unless a test adds
// them. A negative elapsed time puts the clock before the start.
static mysql_queries::GenericInferenceJobStatus job(JobStatusPlus status, InferenceCategory category, int elapsed) {
  mysql_queries::GenericInferenceJobStatus job{};
  job.status = status;
  job.request_details.inference_category = category;
  job.maybe_first_started_at = noon;
  job.database_clock = noon + seconds(elapsed);
  return job;
}

TEST(JobProgress, IsEstimatedFromTheUsualDuration) {
  // Each row ends with the elapsed seconds and the expected percentage. Mocap has no usual
  // duration and stays at 0 while it runs; a workflow without arguments is measured against 300
  // seconds.
  const std::tuple<JobStatusPlus, InferenceCategory, int, int> cases[] = {
      {Started, ImageGeneration, 35, 50}, {Started, ImageGeneration, 140, 95}, {Started, VideoGeneration, 150, 50},
      {Started, TextToSpeech, 1, 14},     {Started, Mocap, 1000, 0},           {Started, ImageGeneration, -5, 0},
      {Started, Workflow, 150, 50},       {Pending, ImageGeneration, 140, 0},  {AttemptFailed, ImageGeneration, 140, 0},
      {CompleteFailure, Mocap, 0, 100},   {CancelledByUser, Mocap, 0, 100},
  };
  for (const auto& [status, category, elapsed, progress] : cases)
    EXPECT_EQ(estimate_job_progress(job(status, category, elapsed)), progress)
        << to_str(category) << " after " << elapsed;

  auto never_marked = job(Started, ImageGeneration, 35);
  never_marked.maybe_first_started_at.reset();
  never_marked.created_at = noon;
  EXPECT_EQ(estimate_job_progress(never_marked), 50);

  // 9 of 45 seconds are 20 percent; the 300 seconds of the category would give 3.
  auto face_fusion = job(Started, VideoGeneration, 9);
  face_fusion.request_details.maybe_product_category = InferenceJobProductCategory::VidFaceFusion;
  EXPECT_EQ(estimate_job_progress(face_fusion), 20);
}

TEST(JobProgress, DependsOnTheClipLengthForWorkflows) {
  const std::tuple<std::string_view, int, int> cases[] = {
      {R"({"tsm":2000,"tem":12000,"fd":true})", 400, 50},  // 10 seconds, 80 each
      {R"({"ts":2,"te":12,"le":true})", 400, 50},          // 40 and 40 more
      {R"({"te":12,"fd":true,"el":true})", 720, 50},       // 12 seconds, 120 each
      {"{}", 60, 50},
      {R"({"tsm":5000,"tem":1000})", 60, 50},  // at least 3 seconds
  };
  for (const auto& [args, elapsed, progress] : cases) {
    auto workflow = job(Started, Workflow, elapsed);
    // Doubled braces are fmt's escapes for single ones, so the arguments end up inside
    // {"args":{"Cu":...}}.
    workflow.request_details.maybe_inference_args = fmt::format(R"({{"args":{{"Cu":{}}}}})", args);
    EXPECT_EQ(estimate_job_progress(workflow), progress) << args;
  }
}
