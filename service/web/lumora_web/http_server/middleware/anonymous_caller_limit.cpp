/*
 * Replaces an error response by a 429 if the request was not allowed to call third parties; an
 * unset permission counts as allowed.
 */
#include "lib/runtime/client.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware anonymous_caller_limit(const ServerState& state) {
  auto limiter = state.rate_limiters.logged_out;
  return [=](http::Request& request, const http::Handler& next) {
    // A reference, so the check after next() sees what was decided meanwhile.
    auto& may_call_third_parties = runtime::client_context().may_call_third_parties;
    if (limiter.is_bypassed_by(request)) may_call_third_parties = true;
    auto response = next(request);
    if (response.status < 400 || may_call_third_parties.value_or(true)) return response;
    return CommonWebError(CommonWebError::TooManyRequests).error_response();
  };
}
