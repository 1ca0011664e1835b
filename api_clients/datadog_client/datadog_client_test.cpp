#include "api_clients/datadog_client/datadog_client.h"

#include <gtest/gtest.h>

#include <boost/json.hpp>
#include <thread>

#include "tests/testing/stand_in.h"

TEST(DatadogClient, SendsTheLastBatchGroupedByRouteMethodAndStatus) {
  StandIn datadog;
  datadog.answer("POST", "/api/v1/distribution_points", {.status = 202});
  datadog.answer("POST", "/api/v2/series", {.status = 202});
  MetricsCollector metrics(datadog_backend({.api_key = "key", .hostname = "host-1", .base_url = datadog.url()}));
  metrics.record_request("/v1/users/{username}", "GET", 200, 12.5);
  metrics.record_request("/v1/users/{username}", "GET", 200, 3);
  metrics.record_request("unmatched", "POST", 404, 0.25);
  // run_worker() runs on this thread and must return before the checks, so drain() is called
  // first.
  metrics.drain();
  metrics.run_worker();

  auto requests = datadog.requests();
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_EQ(requests[0].headers.get("DD-API-KEY"), "key");
  auto durations = boost::json::parse(requests[0].body).at("series").as_array();
  auto counts = boost::json::parse(requests[1].body).at("series").as_array();
  // The two GET samples share all their tags and form one series, the POST the other. Series are
  // sorted by tags, so /v1/users/{username} comes before unmatched.
  ASSERT_EQ(durations.size(), 2u);
  EXPECT_EQ(durations[0].at("metric"), "http.server.request.duration_ms");
  EXPECT_EQ(durations[0].at("host"), "host-1");
  EXPECT_EQ(durations[0].at("tags"), boost::json::parse(R"([
    "route:/v1/users/{username}", "method:GET", "status_code:200", "status_class:2xx"])"));
  double total = 0;  // the two samples may belong to different seconds
  for (auto& point : durations[0].at("points").as_array())
    for (auto& value : point.at(1).as_array()) total += value.to_number<double>();
  // 12.5 + 3 is exact in binary floating point, so the comparison needs no tolerance.
  EXPECT_EQ(total, 15.5);

  ASSERT_EQ(counts.size(), 2u);
  EXPECT_EQ(counts[1].at("metric"), "http.server.request.count");
  EXPECT_EQ(counts[1].at("tags").at(3), "status_class:4xx");
  EXPECT_EQ(counts[1].at("points").at(0).at("value").to_number<double>(), 1);
}
