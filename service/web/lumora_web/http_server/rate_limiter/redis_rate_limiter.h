#pragma once
// Limits how often a client address (for IPv6, a /64 network) may call an endpoint. All instances of the server share
// the counters, which are in Redis.
//
//   TRY(call.server.rate_limiters.model_upload.rate_limit_request(call.request));   // fails with 429
#include <chrono>
#include <string>

#include "lib/http_server/http_server.h"
#include "lib/redis/redis.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

struct RateLimitExceeded {
  operator CommonWebError() const { return CommonWebError::TooManyRequests; }
};

// Counts requests in windows. A window begins with the first request after the previous window.
struct FixedWindowCounter {
  redis::Pool redis;
  uint64_t max_requests;
  std::chrono::seconds window;

  Result<bool, redis::RedisError> count_and_check(const std::string& key) const;  // returns false above the maximum
  // Takes back one of the requests that were within the maximum. Those above it no longer count, either.
  Result<void, redis::RedisError> uncount(const std::string& key) const;
};

class RedisRateLimiter {
 public:
  RedisRateLimiter(FixedWindowCounter counter, std::string name, bool enabled);

  // Allows all requests if Redis fails. Rejected requests count, too.
  Result<void, RateLimitExceeded> rate_limit_request(const http::Request& request) const;
  // Use this to limit a user by their token, or an address by client_key_of_address() if the request isn't available.
  Result<void, RateLimitExceeded> rate_limit_client(const std::string& client) const;
  // Call this if a request that rate_limit_client() allowed has failed and shouldn't count.
  void uncount_client(const std::string& client) const;
  bool is_bypassed_by(const http::Request& request) const { return request.header(bypass_header_).has_value(); }

 private:
  std::string key_of(const std::string& client) const { return "rate_limit:" + name_ + ":" + client; }

  FixedWindowCounter counter_;
  std::string name_, bypass_header_;  // requests with the bypass header are not limited
  bool enabled_;
};

struct RedisRateLimiters {
  RedisRateLimiter logged_out, logged_in, api_high_priority, api_ai_streamers, model_upload, file_upload_logged_out,
      file_upload_logged_in, video_info_read_only, password_reset;
};

// Reads the settings LIMITER_<NAME>_ENABLED, LIMITER_<NAME>_MAX_REQUESTS and LIMITER_<NAME>_WINDOW_SECONDS.
Result<RedisRateLimiters> configure_redis_rate_limiters(const std::string& redis_url);
