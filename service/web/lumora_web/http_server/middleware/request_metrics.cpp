#include "lib/runtime/runtime.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware request_metrics(MetricsCollector metrics) {
  return [metrics = std::move(metrics)](http::Request& request, const http::Handler& next) {
    auto start = runtime::Clock::now();
    auto response = next(request);
    std::chrono::duration<double, std::milli> duration = runtime::Clock::now() - start;
    auto route = request.route.empty() ? "unmatched" : request.route;
    metrics.record_request(route, request.method, response.status, duration.count());
    return response;
  };
}
