#include "lib/runtime/client.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware limit_of_strangers(const ServerState& state) {
  auto limiter = state.rate_limiters.logged_out;
  return [=](http::Request& request, const http::Handler& next) {
    auto& may_ask_others = runtime::task_ties().may_ask_others;
    if (limiter.is_bypassed_by(request)) may_ask_others = true;
    auto response = next(request);
    if (response.status < 400 || may_ask_others.value_or(true)) return response;
    return CommonWebError(CommonWebError::TooManyRequests).error_response();
  };
}
