#pragma once
// Limits how often one client address (of IPv6, one /64) may call an endpoint; all server instances count together in
// Redis.
//
//   TRY(call.server.rate_limiters.model_upload.rate_limit_request(call.request));   // answers 429
#include <chrono>
#include <string>

#include "lib/http_server/http_server.h"
#include "lib/redis/redis.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

struct RateLimitExceeded {
  operator CommonWebError() const { return CommonWebError::TooManyRequests; }
};

// Counts from the first request until the window's end, then anew.
struct FixedWindowCounter {
  redis::Pool redis;
  uint64_t max_requests;
  std::chrono::seconds window;

  Result<bool, redis::RedisError> count_and_check(const std::string& key) const;  // false: over the maximum
};

class RedisRateLimiter {
 public:
  RedisRateLimiter(FixedWindowCounter counter, std::string name, bool enabled);

  // Passes when Redis can't be asked. Refused requests count as well.
  Result<void, RateLimitExceeded> rate_limit_request(const http::Request& request) const;
  // By what client_key_of_address() makes of an address, where the request is out of reach, or by a user.
  Result<void, RateLimitExceeded> rate_limit_client(const std::string& client) const;
  bool is_bypassed_by(const http::Request& request) const { return request.header(bypass_header_).has_value(); }

 private:
  FixedWindowCounter counter_;
  std::string name_, bypass_header_;  // whoever sends that header is not limited
  bool enabled_;
};

struct RedisRateLimiters {
  RedisRateLimiter logged_out, logged_in, api_high_priority, api_ai_streamers, model_upload, file_upload_logged_out,
      file_upload_logged_in, video_info_read_only, password_reset;
};

// From LIMITER_<NAME>_ENABLED, LIMITER_<NAME>_MAX_REQUESTS and LIMITER_<NAME>_WINDOW_SECONDS.
Result<RedisRateLimiters> configure_redis_rate_limiters(const std::string& redis_url);
