/*
 * Limits clients with one Redis counter per limiter and client, which expires at the end of its
 * window. A request becomes a client key, the key is counted in a transaction, and the new count
 * is compared with the maximum. Redis errors are passed up as results to the limiter, which logs
 * them and lets the request pass. The configuration builds all limiters from one pool, with
 * defaults that the environment can override.
 */
#include "service/web/lumora_web/http_server/rate_limiter/redis_rate_limiter.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "lib/redis/redis_url.h"
#include "lib/runtime/runtime.h"

using namespace std::chrono_literals;

// Creates each key together with its expiry, so that no counter can stay forever.
Result<bool, redis::RedisError> FixedWindowCounter::count_and_check(const std::string& key) const {
  // SET with NX does nothing if the key exists, so only the first request of a window sets the
  // expiry, and INCR leaves it as it is. Without the transaction, the key could expire between the
  // two, and INCR would create one that has no expiry.
  auto replies = TRY(redis.pipeline(
      {{"MULTI"}, {"SET", key, "0", "EX", std::to_string(window.count()), "NX"}, {"INCR", key}, {"EXEC"}}));
  // The last reply is that of EXEC, a list with the results of SET and INCR.
  const auto& results = replies.back().list;
  if (results.size() != 2 || results[1].kind != redis::Reply::Kind::Integer)
    return fail(redis::RedisError{.message = "unexpected reply to a MULTI/EXEC transaction"});
  // The count includes this request. With a maximum of 3, the third request gets 3 and passes, and
  // the fourth gets 4 and is rejected.
  return static_cast<uint64_t>(results[1].integer) <= max_requests;
}

Result<void, redis::RedisError> FixedWindowCounter::uncount(const std::string& key) const {
  // With a maximum of 3 and a count of 5, this subtracts 2 + 1 and leaves 2, so that one more
  // request fits. A count of 2 becomes 1. A key that has expired must stay absent, because DECRBY
  // would create it without an expiry.
  constexpr std::string_view script = R"(
      local count = tonumber(redis.call('GET', KEYS[1]) or 0)
      if count > 0 then redis.call('DECRBY', KEYS[1], math.max(count - ARGV[1], 0) + 1) end)";
  TRY(redis.command("EVAL", script, "1", key, std::to_string(max_requests)));
  return {};
}

RedisRateLimiter::RedisRateLimiter(FixedWindowCounter counter, std::string name, bool enabled)
    : counter_(std::move(counter)),
      name_(std::move(name)),
      bypass_header_(get_env_string_or_default("RATE_LIMITER_BYPASS_HEADER_NAME", "boundfree")),
      enabled_(enabled) {}

Result<void, RateLimitExceeded> RedisRateLimiter::rate_limit_request(const http::Request& request) const {
  // A limiter that is switched off takes this path too, so that the bypass is logged only where a
  // limit would have applied.
  if (!enabled_ || !is_bypassed_by(request)) return rate_limit_client(client_key_of_address(get_request_ip(request)));
  log_info("Bypassing rate limiter with special bypass/debug header.");
  return {};
}

// Logs this at most once per second.
static void tell_that_nothing_is_limited(const redis::RedisError& reason) {
  // All limiters share this time. If several threads find it due at once, the exchange succeeds
  // for one of them, and only that one logs.
  static std::atomic<runtime::Deadline> next_time = {};
  auto now = runtime::Clock::now(), due = next_time.load();
  if (now >= due && next_time.compare_exchange_strong(due, now + 1s))
    log_error("Rate limits are not enforced, because Redis requests fail: {}", reason.display());
}

Result<void, RateLimitExceeded> RedisRateLimiter::rate_limit_client(const std::string& client) const {
  if (!enabled_) return {};
  auto is_allowed = counter_.count_and_check(key_of(client));
  if (!is_allowed) tell_that_nothing_is_limited(is_allowed.error());
  // An error has no value and therefore counts as allowed.
  if (is_allowed.value_or(true)) return {};
  return fail(RateLimitExceeded{});
}

void RedisRateLimiter::uncount_client(const std::string& client) const {
  // The result can be dropped: if Redis fails, the request at worst stays counted until its window
  // ends.
  if (enabled_) (void)counter_.uncount(key_of(client));
}

static Result<RedisRateLimiter> configure(const redis::Pool& redis, std::string name, uint64_t max_requests,
                                          uint64_t window_seconds) {
  // The name "logged_in" leads to LIMITER_LOGGED_IN_MAX_REQUESTS, for example. The numbers passed
  // in apply where a setting is absent.
  std::string setting = "LIMITER_";
  for (char c : name) setting += static_cast<char>(std::toupper(c));
  bool enabled = get_env_bool_or_default((setting + "_ENABLED").c_str(), true);
  max_requests = TRY(get_env_num<uint64_t>((setting + "_MAX_REQUESTS").c_str(), max_requests));
  window_seconds = TRY(get_env_num<uint64_t>((setting + "_WINDOW_SECONDS").c_str(), window_seconds));
  return RedisRateLimiter({redis, max_requests, std::chrono::seconds(window_seconds)}, std::move(name), enabled);
}

Result<RedisRateLimiters> configure_redis_rate_limiters(const std::string& redis_url) {
  log_info("Setting up Redis rate limiters...");
  // Check the URL now. If it was invalid, all Redis requests would fail, and the limiters would allow everything.
  if (auto server = redis::parse_redis_url(redis_url); !server)
    return fail("REDIS_0_URL can't be used", server.error());
  redis::Pool redis({.url = redis_url, .acquire_timeout = 1s, .command_timeout = 500ms});
  // The numbers are the default maximum and the window in seconds, here 3 requests in 10 seconds.
  auto logged_out = TRY(configure(redis, "logged_out", 3, 10));
  auto logged_in = TRY(configure(redis, "logged_in", 3, 10));
  auto api_high_priority = TRY(configure(redis, "api_high_priority", 30, 30));
  auto api_ai_streamers = TRY(configure(redis, "api_ai_streamers", 30, 30));
  auto model_upload = TRY(configure(redis, "model_upload", 3, 10));
  auto file_upload_logged_out = TRY(configure(redis, "file_upload_logged_out", 4, 30));
  auto file_upload_logged_in = TRY(configure(redis, "file_upload_logged_in", 6, 30));
  auto video_info_read_only = TRY(configure(redis, "video_info_read_only", 1, 5));
  auto password_reset = TRY(configure(redis, "password_reset", 1, 60));
  return RedisRateLimiters{logged_out,
                           logged_in,
                           api_high_priority,
                           api_ai_streamers,
                           model_upload,
                           file_upload_logged_out,
                           file_upload_logged_in,
                           video_info_read_only,
                           password_reset};
}
