#include "lib/http_server/body.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

// Providers deliver many results at once, and none may be lost. Who they are is known before anything has to wait.
static bool is_delivery(std::string_view path) {
  return path.starts_with("/v1/webhooks/") || path == "/v1/stripe/webhook" || path == "/v1/stripe_zentile/webhook";
}

http::Middleware limit_addresses(size_t most_connections) {
  return [=, under_way = std::make_shared<runtime::Tally>()](http::Request& request, const http::Handler& next) {
    constexpr uint64_t most_under_way = 1000;  // a school of sixty whose pages ask for ten things at once, and room
    auto held = under_way;                     // by each request, so that its uses tell how many there are
    runtime::Tally::Entry entry(*held);
    auto own = entry.set(1);
    bool leaves_enough = 4 * own + held.use_count() <= most_connections;  // has a quarter of those still free at most
    bool has_too_much = own > most_under_way || !leaves_enough || http::HeldMemory::is_exhausted();
    if (!has_too_much || is_delivery(request.path)) {
      auto response = next(request);
      if (!http::is_refused(request)) return response;
    }
    log_warn("{} has too much under way: {} {}", runtime::task_values().caller.address, request.method, request.path);
    return CommonWebError(CommonWebError::TooManyRequests).error_response();
  };
}
