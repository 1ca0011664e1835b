#pragma once
// Sends request metrics to Datadog: the distribution http.server.request.duration_ms and the count
// http.server.request.count, by route, method and status.
#include "lib/metrics/metrics.h"

struct DatadogConfig {
  std::string api_key;
  std::string hostname;  // distinguishes the metrics of several servers
  std::string base_url = "https://api.datadoghq.com";
};

MetricsBackend datadog_backend(DatadogConfig config);

// Returns a collector that sends metrics only if ENABLE_METRICS is true and DATADOG_API_KEY is set.
MetricsCollector build_metrics(std::string hostname);
