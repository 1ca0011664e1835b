/*
 * Runs the limiters against a test Redis, with requests whose addresses and headers the tests
 * choose, and reads the counters and their remaining time directly where the result alone would
 * not show enough. Each limiter has a name of its own and thus its own keys, so that the tests
 * don't count each other's requests.
 */
#include "service/web/lumora_web/http_server/rate_limiter/redis_rate_limiter.h"

#include <gtest/gtest.h>

#include "lib/runtime/runtime.h"
#include "tests/testing/support.h"
#include "tests/testing/test_redis.h"

using namespace std::chrono_literals;

static const std::string address = "1.2.3.4";

// The address in X-Forwarded-For decides as which client the request is counted.
static http::Request request_from(std::string address, http::Headers headers = {}) {
  http::Request request;
  request.headers = std::move(headers);
  request.headers.add("X-Forwarded-For", std::move(address));
  return request;
}

TEST(RedisRateLimiter, LetsTheFirstRequestsOfAWindowPass) {
  auto redis = test_redis();
  RedisRateLimiter uploads({redis, 3, 60s}, "test_uploads", true), logins({redis, 1, 60s}, "test_logins", true);
  auto request = request_from(address);
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(uploads.rate_limit_request(request)) << i;
  EXPECT_FALSE(uploads.rate_limit_request(request));
  EXPECT_TRUE(logins.rate_limit_request(request)) << "counted separately";
  EXPECT_TRUE(uploads.rate_limit_request(request_from(address + "x, " + address)));
  // The header's presence is enough, even with an empty value.
  EXPECT_TRUE(uploads.rate_limit_request(request_from(address, {{"Boundfree", ""}})));

  auto key = "rate_limit:test_uploads:" + address;
  // Three allowed requests and one rejected one make 4.
  EXPECT_EQ(redis.command("GET", key)->string, "4") << "rejected requests count, but not those with the bypass header";
  auto time_left = redis.command("TTL", key)->integer;
  // The range leaves ten seconds for a slow test run.
  EXPECT_TRUE(time_left > 50 && time_left <= 60) << time_left;
  EXPECT_TRUE(redis.command("EXPIRE", key, "30"));  // simulates that half of the window has passed
  CommonWebError error = uploads.rate_limit_request(request).error();
  EXPECT_EQ(error.status_code(), 429);
  // If a rejected request renewed the expiry, this would be back at about 60.
  EXPECT_LE(redis.command("TTL", key)->integer, 30) << "a client that keeps asking would never be allowed again";
}

TEST(RedisRateLimiter, IsBypassedOnlyWithTheHeaderThatOperatorsChose) {
  // This must come before the limiter, whose constructor reads the name of the header.
  SetEnvironment name("RATE_LIMITER_BYPASS_HEADER_NAME", "hush");
  // A maximum of 0 rejects even the first request, so only the header can let one pass.
  RedisRateLimiter limiter({test_redis(), 0, 60s}, "test_bypass", true);
  EXPECT_TRUE(limiter.rate_limit_request(request_from(address, {{"Hush", ""}})));
  EXPECT_FALSE(limiter.rate_limit_request(request_from(address, {{"Boundfree", ""}})));
}

TEST(RedisRateLimiter, CountsAnIpv6NetworkAsOneClient) {
  RedisRateLimiter limiter({test_redis(), 1, 60s}, "test_networks", true);
  // The first two addresses are in the network 2001:db8:0:0::/64, and the third is in
  // 2001:db8:0:1::/64.
  EXPECT_TRUE(limiter.rate_limit_request(request_from("2001:db8::1")));
  EXPECT_FALSE(limiter.rate_limit_request(request_from("2001:db8::2")));
  EXPECT_TRUE(limiter.rate_limit_request(request_from("2001:db8:0:1::1")));
}

TEST(RedisRateLimiter, CountsAnewAfterTheWindow) {
  RedisRateLimiter limiter({test_redis(), 1, 1s}, "test_window", true);
  auto request = request_from(address);
  EXPECT_TRUE(limiter.rate_limit_request(request));
  EXPECT_FALSE(limiter.rate_limit_request(request));
  // This is a little longer than the window, so that the key has expired.
  runtime::sleep_for(1100ms);
  EXPECT_TRUE(limiter.rate_limit_request(request));
}

TEST(RedisRateLimiter, CanTakeBackARequestThatFailed) {
  auto redis = test_redis();
  RedisRateLimiter limiter({redis, 2, 60s}, "test_failures", true);
  auto allows = [&] { return limiter.rate_limit_client("ann").has_value(); };
  // No key exists yet, and this must not create one. A key made here would have no expiry, which
  // the last check would notice.
  limiter.uncount_client("ann");  // its window has ended
  EXPECT_TRUE(allows() && allows());
  EXPECT_FALSE(allows() || allows());
  // The count is 4 with a maximum of 2, so this subtracts 2 + 1 and leaves 1. The next request
  // gets 2 and passes, and the one after it gets 3.
  limiter.uncount_client("ann");
  EXPECT_TRUE(allows()) << "the rejected requests must not count";
  EXPECT_FALSE(allows());
  EXPECT_GT(redis.command("TTL", "rate_limit:test_failures:ann")->integer, 50);
}

TEST(RedisRateLimiter, LetsEverythingPassWithoutRedisOrWhenSwitchedOff) {
  // Nothing is expected to listen on port 1, so each command fails. With a maximum of 0, a request
  // can pass only because of that failure.
  RedisRateLimiter unreachable({redis::Pool({.url = "redis://127.0.0.1:1"}), 0, 60s}, "test", true);
  RedisRateLimiter switched_off({test_redis(), 0, 60s}, "test_off", false);
  testing::internal::CaptureStderr();
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(unreachable.rate_limit_request(request_from(address)));
  EXPECT_TRUE(switched_off.rate_limit_request(request_from(address)));
  EXPECT_EQ(std::ranges::count(testing::internal::GetCapturedStderr(), '\n'), 1)
      << "must be logged, but not for each request";
}
