/*
 * Runs the reporter against a real Redis server and reads the keys back through a second
 * connection pool. The key names are spelled out because whoever reads the status must use the
 * same ones.
 */
#include "lib/jobs_common/job_progress_reporter.h"

#include <gmock/gmock.h>

#include "tests/testing/support.h"
#include "tests/testing/test_database.h"
#include "tests/testing/test_redis.h"

TEST(JobProgressReporter, KeepsTheLastStatusOfEachKindOfJobForAnHour) {
  std::pair<JobProgressReporterBuilder::KeyOfJob, std::string> kinds[] = {
      {RedisKeys::generic_download_extra_status_info, "genericDownloadExtraStatus:job"},
      {RedisKeys::generic_inference_extra_status_info, "genericInferenceExtraStatus:job"},
      {RedisKeys::tts_download_extra_status_info, "ttsDownloadExtraStatus:job"},
      {RedisKeys::tts_inference_extra_status_info, "ttsInferenceExtraStatus:job"},
      {RedisKeys::w2l_download_extra_status_info, "w2lDownloadExtraStatus:job"},
      {RedisKeys::w2l_inference_extra_status_info, "w2lInferenceExtraStatus:job"},
  };
  auto url = test_redis_url();
  // Must come before from_env(), which reads the variable once and would otherwise build reporters
  // that store nothing.
  SetEnvironment setting("REDIS_FOR_JOB_PROGRESS", url);
  auto builder = must(JobProgressReporterBuilder::from_env());
  redis::Pool redis({.url = url});
  for (const auto& [key_of, key] : kinds) {
    auto reporter = builder.new_reporter(key_of, "job");
    reporter.log_status("begun");
    reporter.log_status("half done");
    EXPECT_EQ(must(redis.command("GET", key)).text(), "half done") << key;
    // TTL is negative for a key without expiry or a missing key. The lower bound leaves a slow run
    // almost 100 seconds.
    EXPECT_THAT(must(redis.command("TTL", key)).integer, testing::AllOf(testing::Gt(3500), testing::Le(3600)));
  }
}
