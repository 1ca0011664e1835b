/*
 * Answers the runtime's question whether a request may go on as a stranger, and turns its failure
 * into a 429 if the answer was no. The callback and the middleware meet in `answers`: a stored
 * answer is reused, so further questions don't count against the address again.
 */
#include "lib/caching/arc_ttl_sieve.h"
#include "lib/runtime/runtime.h"
#include "lib/runtime/strangers.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

// A request counts once, however many it asks.
http::Middleware limit_of_strangers(const ServerState& state) {
  using Answers = ArcTtlSieve<std::string, bool>;  // whether it may, by its trace id
  const Answers answers = Answers::with_capacity_and_ttl_duration(10'000, std::chrono::hours(1)).value();
  auto limiter = state.rate_limiters.logged_out;
  runtime::limit_strangers([=] {
    const auto& request = runtime::task_values();
    if (auto answer = answers.get_copy(request.trace_id)) return *answer;
    bool may_ask = limiter.rate_limit_client(request.caller.address).has_value();
    answers.store_copy(request.trace_id, may_ask);
    return may_ask;
  });
  return [=](http::Request& request, const http::Handler& next) {
    // Stored before next(), so that the callback finds it and doesn't ask the limiter.
    if (limiter.is_bypassed_by(request)) answers.store_copy(runtime::task_values().trace_id, true);
    auto response = next(request);
    if (response.status < 400 || answers.get_copy(runtime::task_values().trace_id).value_or(true)) return response;
    return CommonWebError(CommonWebError::TooManyRequests).error_response();
  };
}
