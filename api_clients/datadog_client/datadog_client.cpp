/*
 * Turns batches of request samples into metrics and posts them to Datadog over HTTP.
 * build_metrics() reads the environment and wraps datadog_backend(), whose function passes each
 * batch to send(). There group() sorts the samples by tags and second, and one pass over the
 * result fills both requests, so the durations and the counts cover the same samples. Nothing is
 * kept between batches except the configuration.
 */
#include "api_clients/datadog_client/datadog_client.h"

#include "lib/easyenv/env.h"
#include "lib/http_client/http_client.h"
#include "lib/json/json.h"
#include "lib/log/log.h"

namespace {

// [1714564800, [12.5, 3.0]]
struct DistributionPoint {
  int64_t time;
  std::vector<double> values;
  // Written by hand because a point is an array that mixes a number with a list, not an object
  // with named fields.
  void write_json(json::Writer& writer) const {
    writer.raw("[");
    writer.value(time);
    writer.raw(",");
    writer.value(values);
    writer.raw("]");
  }
};
struct Distribution {
  std::string metric = "http.server.request.duration_ms", host;
  std::vector<std::string> tags;
  std::vector<DistributionPoint> points;
};
struct DistributionRequest {
  std::vector<Distribution> series;
};

struct CountPoint {
  int64_t timestamp;
  double value;
};
struct Resource {
  std::string name, type = "host";
};
struct Count {
  std::string metric = "http.server.request.count";
  int type = 1;  // a count
  std::vector<std::string> tags;
  std::vector<Resource> resources;
  std::vector<CountPoint> points;
};
struct CountRequest {
  std::vector<Count> series;
};

// The list serves as a map key, so its order must be the same for every sample. Status 404 gives
// status_code:404 and, by integer division, status_class:4xx.
std::vector<std::string> tags_of(const RequestSample& sample) {
  return {"route:" + sample.route, "method:" + sample.method, fmt::format("status_code:{}", sample.status_code),
          fmt::format("status_class:{}xx", sample.status_code / 100)};
}

// The durations of requests, by tags and then by second.
using Series = std::map<std::vector<std::string>, std::map<int64_t, std::vector<double>>>;

// Durations are rounded to three decimals: 12.34567 becomes 12345.67, then 12346, then 12.346. The
// maps are sorted, so series come out in the order of their tags.
Series group(const std::vector<RequestSample>& samples) {
  Series series;
  for (auto& sample : samples)
    series[tags_of(sample)][sample.time].push_back(std::round(sample.duration_ms * 1000) / 1000);
  return series;
}

Result<void> post(const DatadogConfig& config, std::string_view path, std::string body) {
  auto response = TRY(http::fetch({
      .method = "POST",
      .url = fmt::format("{}{}", config.base_url, path),
      .headers = {{"DD-API-KEY", config.api_key}, {"Content-Type", "application/json"}},
      .body = std::move(body),
      .timeout = std::chrono::seconds(5),
      .redirects = 0,
  }));
  if (!response.is_success()) return fail(fmt::format("Datadog returned HTTP {}: {}", response.status, response.body));
  return {};
}

Result<void> send(const DatadogConfig& config, const std::vector<RequestSample>& samples) {
  DistributionRequest durations;
  CountRequest counts;
  for (auto& [tags, seconds] : group(samples)) {
    // Both references are used only within this round, because the next emplace_back may move the
    // elements.
    auto& distribution = durations.series.emplace_back(Distribution{.host = config.hostname, .tags = tags});
    auto& count = counts.series.emplace_back(Count{.tags = tags, .resources = {{.name = config.hostname}}});
    for (auto& [time, values] : seconds) {
      distribution.points.push_back({time, values});
      count.points.push_back({time, double(values.size())});
    }
  }
  // A failure here returns at once, so the counts aren't sent. An empty batch still makes both
  // requests, each with an empty series.
  TRY(post(config, "/api/v1/distribution_points", json::write(durations)));
  return post(config, "/api/v2/series", json::write(counts));
}

}  // namespace

MetricsBackend datadog_backend(DatadogConfig config) {
  return [config = std::move(config)](const std::vector<RequestSample>& samples) { return send(config, samples); };
}

MetricsCollector build_metrics(std::string hostname) {
  if (!get_env_bool_or_default("ENABLE_METRICS", false)) return {};
  auto api_key = get_env_string_optional("DATADOG_API_KEY");
  if (!api_key) {
    log_warn("DATADOG_API_KEY not set. No metrics will be sent.");
    return {};
  }
  DatadogConfig config{.api_key = *std::move(api_key), .hostname = std::move(hostname)};
  config.base_url = get_env_string_or_default("DATADOG_API_URL", config.base_url);
  return MetricsCollector(datadog_backend(std::move(config)));
}
