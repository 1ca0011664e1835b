/*
 * Starts real health servers on local ports and asks them over HTTP. The fixture's JobStats shares
 * its counts with the copy in the server, so a test can change them while the server runs.
 * Environment variables must be set before start(), which reads them once.
 */
#include "lib/jobs_common/health_server.h"

#include <gtest/gtest.h>

#include "lib/http_client/http_client.h"
#include "tests/testing/support.h"

class HealthServerFromOutside : public testing::Test {
 protected:
  JobStats stats;
  std::atomic<int> alerts = 0;
  // Port 0 lets the system choose a free port, so that tests don't collide. ask() learns it from
  // address().
  SetEnvironment any_port{"HTTP_BIND_ADDRESS", "127.0.0.1:0"};

  Result<std::unique_ptr<HealthServer>> start(HealthServerProfile profile = {}, Pager pager = {}) {
    return HealthServer::start(profile, {stats, pager, "host-1"});
  }
  static http::ClientResponse ask(const HealthServer& server, std::string path, std::string method = "GET") {
    return http::fetch({.method = method, .url = "http://" + server.address() + path}).value();
  }
};

TEST_F(HealthServerFromOutside, ReportsStatisticsAndIsUnhealthyAfterThreeFailuresInARow) {
  auto server = start().value();
  auto fresh = ask(*server, "/_status");
  EXPECT_EQ(fresh.status, 200);
  EXPECT_EQ(fresh.headers.get("Content-Type"), "application/json");
  // Compares the whole text, which also fixes the order of the members and the ratios of 0.0
  // before any job has ended.
  EXPECT_EQ(fresh.body,
            R"({"success":true,"is_healthy":true,"consecutive_failure_count":0,"consecutive_success_count":0,)"
            R"("total_failure_count":0,"total_success_count":0,"total_failure_ratio":0.0,"total_success_ratio":0.0})");

  // One failure in ten jobs: the success ratio is 0.9, and the failure ratio is 1 minus that as a
  // float, hence the odd last digits.
  for (int i = 0; i < 9; ++i) stats.increment_success_count();
  stats.increment_failure_count();
  EXPECT_TRUE(
      ask(*server, "/_status").body.ends_with(R"("total_failure_ratio":0.100000024,"total_success_ratio":0.9})"));
  // The second failure in a row is still below the default threshold of 3; the next one reaches
  // it.
  stats.increment_failure_count();
  EXPECT_EQ(ask(*server, "/_status").status, 200);
  stats.increment_failure_count();
  auto unhealthy = ask(*server, "/_status");
  EXPECT_EQ(unhealthy.status, 500);
  EXPECT_TRUE(unhealthy.body.starts_with(R"({"success":true,"is_healthy":false,"consecutive_failure_count":3,)"));
  // The router answers HEAD without running the check, so this is 200 although GET gives 500 at
  // this point.
  EXPECT_EQ(ask(*server, "/_status", "HEAD").status, 200);
  // A single success ends the row of failures.
  stats.increment_success_count();
  EXPECT_EQ(ask(*server, "/_status").status, 200);
}

TEST_F(HealthServerFromOutside, DoesNotCountForgottenFailuresAsSuccesses) {
  auto server = start().value();
  for (int i = 0; i < 3; ++i) stats.increment_failure_count();
  // Resets the failures in a row but keeps the total, so the worker is healthy again with 3
  // failures and no success.
  stats.forget_failures();
  auto recovered = ask(*server, "/_status");
  EXPECT_EQ(recovered.status, 200);
  EXPECT_TRUE(recovered.body.contains(R"("total_failure_count":3,"total_success_count":0)")) << recovered.body;
}

TEST_F(HealthServerFromOutside, ServesOnlyItsTwoPaths) {
  auto server = start().value();
  EXPECT_EQ(ask(*server, "/").status, 200);
  EXPECT_EQ(ask(*server, "/").body, "");
  EXPECT_EQ(ask(*server, "/other").status, 404);
  EXPECT_EQ(ask(*server, "/_status", "POST").status, 405);
}

TEST_F(HealthServerFromOutside, AlertsAtEveryFailedHealthCheckIfConfigured) {
  // No count is below 0, so each check fails without a failed job.
  SetEnvironment threshold("CONSECUTIVE_FAILURE_UNHEALTHY_THRESHOLD", "0");
  std::mutex mutex;
  std::vector<NotificationDetails> sent;
  Pager pager({}, [&](auto&, auto& alert) -> Result<void> {
    std::lock_guard lock(mutex);
    sent.push_back(alert);
    // The requests only queue their alerts, and run_worker() below sends them on this thread.
    // Shutting the worker down at the second alert lets that call return.
    if (sent.size() == 2) pager.shutdown_worker();
    return {};
  });
  auto server = start({.alert_when_unhealthy = NotificationUrgency::High}, pager).value();
  for (int i = 0; i < 2; ++i) EXPECT_EQ(ask(*server, "/_status").status, 500);
  pager.run_worker();
  // Asserts, because the lines below index into `sent`.
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_EQ(sent[0].title, "Health check unhealthy on host-1");
  EXPECT_EQ(sent[0].urgency, NotificationUrgency::High);
  EXPECT_EQ(sent[0].http_path, "/_status");
  EXPECT_TRUE(sent[0].description->ends_with("\nTotal success count: 0"));
}

TEST_F(HealthServerFromOutside, DoesNotStartWithBadSettingsOrATakenAddress) {
  // "0" is a valid number that start() itself rejects, while "-1" can't be read as an unsigned
  // number.
  for (auto [name, value] : {std::pair("HTTP_NUM_WORKERS", "0"), {"CONSECUTIVE_FAILURE_UNHEALTHY_THRESHOLD", "-1"}}) {
    SetEnvironment bad(name, value);
    EXPECT_FALSE(start()) << name;
  }
  auto first = start().value();
  // The first server still listens at this address, which includes the port the system chose.
  SetEnvironment taken("HTTP_BIND_ADDRESS", first->address());
  EXPECT_FALSE(start());
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // A required server ends the process instead of returning an error. The child process runs this
  // test from its beginning and gets a port of its own, so the pattern stops before the port.
  EXPECT_EXIT((void)start({.is_required = true}), testing::ExitedWithCode(1), "FATAL: Failed to bind to address '127");
}
