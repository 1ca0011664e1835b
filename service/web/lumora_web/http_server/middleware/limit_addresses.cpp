#include "lib/http_server/body.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

// Returns whether providers deliver results to this path. They may send many at once, and none may be lost, so these
// requests are exempt from `most_in_progress`. Anyone can call these paths, however, so an address still can't use up
// all connections with them.
static bool is_delivery(std::string_view path) {
  return path.starts_with("/v1/webhooks/") || path == "/v1/stripe/webhook" || path == "/v1/stripe_zentile/webhook";
}

http::Middleware limit_addresses(size_t most_connections) {
  return [of_all = std::make_shared<runtime::UsageByAddress>(most_connections)](http::Request& request,
                                                                                const http::Handler& next) {
    // More than enough for a school with 60 users whose pages send ten requests at once.
    constexpr uint64_t most_in_progress = 1000;
    runtime::UsageByAddress::Entry entry(*of_all);
    if (entry.set(1) && (entry.address_total() <= most_in_progress || is_delivery(request.path))) {
      auto response = next(request);
      if (!http::is_over_limit(request)) return response;
    }
    log_warn("Rejected a request from {}, which has too many or too large requests in progress: {} {}",
             runtime::task_values().caller.address, request.method, request.path);
    return CommonWebError(CommonWebError::TooManyRequests).error_response();
  };
}
