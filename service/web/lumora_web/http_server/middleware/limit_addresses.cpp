#include "lib/http_server/body.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

// Providers deliver many results at once, and none may be lost. But anybody can ask for these paths, so others are left
// their connections here, too.
static bool is_delivery(std::string_view path) {
  return path.starts_with("/v1/webhooks/") || path == "/v1/stripe/webhook" || path == "/v1/stripe_zentile/webhook";
}

http::Middleware limit_addresses(size_t most_connections) {
  return [of_all = std::make_shared<runtime::UsageByAddress>(most_connections)](http::Request& request,
                                                                                const http::Handler& next) {
    constexpr uint64_t most_under_way = 1000;  // a school of sixty whose pages ask for ten things at once, and room
    runtime::UsageByAddress::Entry entry(*of_all);
    if (entry.set(1) && (entry.address_total() <= most_under_way || is_delivery(request.path))) {
      auto response = next(request);
      if (!http::is_over_limit(request)) return response;
    }
    log_warn("Rejected a request from {}, which has too many or too large requests in progress: {} {}",
             runtime::task_values().caller.address, request.method, request.path);
    return CommonWebError(CommonWebError::TooManyRequests).error_response();
  };
}
