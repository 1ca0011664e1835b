/*
 * Checks the keys and their lifetimes in Redis, and that an unreachable Redis doesn't disturb the
 * caller.
 */
#include "service/web/lumora_web/http_server/web_utils/job_keepalives.h"

#include <gtest/gtest.h>

#include "tests/testing/test_redis.h"

TEST(JobKeepalives, MarkEveryJobForThreeMinutes) {
  auto redis = test_redis();
  write_job_keepalives(redis, {"jinf_1", "jinf_2"});
  for (auto key : {"genericInferenceKeepAlive:jinf_1", "genericInferenceKeepAlive:jinf_2"}) {
    EXPECT_EQ(redis.command("GET", key)->string, "1");
    auto time_left = redis.command("TTL", key)->integer;
    // Leaves ten seconds for a slow run. A key without an expiry would report -1 and fail.
    EXPECT_TRUE(time_left > 170 && time_left <= 180) << time_left;
  }
}

TEST(JobKeepalives, AreSkippedWithoutRedis) {
  redis::Pool unreachable({.url = "redis://127.0.0.1:1"});
  write_job_keepalives(unreachable, {"jinf_1"});
  write_job_keepalives(unreachable, {});
}
