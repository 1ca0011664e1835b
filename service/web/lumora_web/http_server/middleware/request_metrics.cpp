#include "lib/runtime/runtime.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

// Replaces unknown methods by one name. Each method creates a metric, which costs money, and clients can invent
// methods.
static std::string_view known_method(std::string_view method) {
  for (std::string_view known : {"GET", "HEAD", "POST", "PUT", "PATCH", "DELETE", "OPTIONS"})
    if (method == known) return known;
  return "unknown";
}

http::Middleware request_metrics(MetricsCollector metrics) {
  return [metrics = std::move(metrics)](http::Request& request, const http::Handler& next) {
    auto start = runtime::Clock::now();
    auto response = next(request);
    std::chrono::duration<double, std::milli> duration = runtime::Clock::now() - start;
    auto route = request.route.empty() ? "unmatched" : request.route;
    metrics.record_request(route, known_method(request.method), response.status, duration.count());
    return response;
  };
}
