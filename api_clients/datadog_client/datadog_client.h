#pragma once
// Request figures by way of Datadog: the distribution http.server.request.duration_ms and the count
// http.server.request.count, by route, method and status.
#include "lib/metrics/metrics.h"

struct DatadogConfig {
  std::string api_key;
  std::string hostname;  // keeps the figures of several servers apart
  std::string base_url = "https://api.datadoghq.com";
};

MetricsBackend datadog_backend(DatadogConfig config);

// Sends nothing unless ENABLE_METRICS is true and there is a DATADOG_API_KEY.
MetricsCollector build_metrics(std::string hostname);
