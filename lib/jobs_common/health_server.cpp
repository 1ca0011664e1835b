/*
 * Answers health checks from a worker's job statistics. start() reads the settings, puts a router
 * with two paths behind an access log, binds the address and hands the server to a HealthServer,
 * whose thread runs it. Each GET of /_status reads the statistics anew, writes them as JSON and,
 * if the profile asks for it, queues an alert when the worker is unhealthy.
 */
#include "lib/jobs_common/health_server.h"

#include "lib/easyenv/env.h"
#include "lib/http_server/access_log.h"
#include "lib/http_server/bind_or_exit.h"
#include "lib/json/json.h"
#include "lib/log/log.h"

namespace {

// The JSON has these names in this order, so renaming or moving a member changes the response.
// `success` stays true even if the worker is unhealthy.
struct HealthCheckResponse {
  bool success = true;
  bool is_healthy = true;
  uint64_t consecutive_failure_count = 0, consecutive_success_count = 0;
  uint64_t total_failure_count = 0, total_success_count = 0;
  float total_failure_ratio = 0, total_success_ratio = 0;
};

// With a threshold of 3, two failures in a row are still healthy and the third is not. With 0, the
// worker is always unhealthy, because no count is below it.
HealthCheckResponse report(const SuccessAndFailureStats& stats, uint64_t unhealthy_threshold) {
  HealthCheckResponse response{
      .is_healthy = stats.consecutive_failure_count < unhealthy_threshold,
      .consecutive_failure_count = stats.consecutive_failure_count,
      .consecutive_success_count = stats.consecutive_success_count,
      .total_failure_count = stats.total_failure_count,
      .total_success_count = stats.total_success_count,
  };
  // Before the first job has ended, both ratios stay 0 instead of being divided by zero. Nine
  // successes and one failure give 0.9 and, as the rest in float arithmetic, 0.100000024.
  if (auto total = stats.total_success_count + stats.total_failure_count) {
    response.total_success_ratio = float(stats.total_success_count) / float(total);
    response.total_failure_ratio = 1 - response.total_success_ratio;
  }
  return response;
}

NotificationDetails unhealthy_alert(const http::Request& request, const std::string& hostname,
                                    const SuccessAndFailureStats& stats, NotificationUrgency urgency) {
  return {
      .title = "Health check unhealthy on " + hostname,
      .description =
          fmt::format("Health check returned unhealthy.\n\nHostname: {}\nConsecutive failure count: {}\n"
                      "Total failure count: {}\nTotal success count: {}",
                      hostname, stats.consecutive_failure_count, stats.total_failure_count, stats.total_success_count),
      .urgency = urgency,
      .http_method = request.method,
      .http_path = request.path,
  };
}

http::Handler health_check(HealthReporter reporter, uint64_t unhealthy_threshold,
                           std::optional<NotificationUrgency> alert) {
  // Holds its own copy of the reporter. It still sees later jobs, because copies of JobStats share
  // their counts.
  return [=](http::Request& request) -> http::Response {
    // Read once, so that the response and the alert show the same numbers.
    auto stats = reporter.job_stats.get_status();
    auto response = report(stats, unhealthy_threshold);
    if (!response.is_healthy && alert)
      reporter.pager.enqueue_page(unhealthy_alert(request, reporter.hostname, stats, *alert));
    return {.status = response.is_healthy ? 200 : 500,
            .headers = {{"Content-Type", "application/json"}},
            .body = json::write(response)};
  };
}

http::Handler routes(http::Handler health_check) {
  http::Router router;
  router.add({"GET", "/", [](auto&) { return http::Response{}; }});
  // Only GET runs the check. The router itself answers HEAD with an empty 200, even while the
  // worker is unhealthy.
  router.add({"GET", "/_status", std::move(health_check)});
  router.set_not_found([](auto&) { return http::Response{.status = 404}; });
  constexpr auto format = R"([%{HOSTNAME}e] IP=[%{X-Forwarded-For}i] "%r" %s %b "%{Referer}i" "%{User-Agent}i" %T)";
  return http::wrap({http::access_log(format, {"/_status"})}, router);
}

}  // namespace

Result<std::unique_ptr<HealthServer>> HealthServer::start(const HealthServerProfile& profile, HealthReporter reporter) {
  auto address = get_env_string_or_default("HTTP_BIND_ADDRESS", profile.default_address);
  auto workers = TRY(get_env_num<uint32_t>("HTTP_NUM_WORKERS", profile.default_workers));
  auto unhealthy_threshold = TRY(get_env_num<uint64_t>("CONSECUTIVE_FAILURE_UNHEALTHY_THRESHOLD", 3));
  // Rejected here, because Server::bind() would silently use one worker instead.
  if (workers == 0) return fail("HTTP_NUM_WORKERS must be greater than 0");

  log_info("{}", profile.starting_line);
  auto handler = routes(health_check(std::move(reporter), unhealthy_threshold, profile.alert_when_unhealthy));
  http::ServerSettings settings{.address = address, .workers = workers};
  // Without is_required, a failure to bind goes back to the caller as an error, and the process
  // goes on.
  auto server = profile.is_required ? http::bind_or_exit(settings, std::move(handler))
                                    : TRY(http::Server::bind(settings, std::move(handler)));
  // The constructor is private, so make_unique() can't call it. The object must stay at its
  // address, since the thread keeps `this`.
  return std::unique_ptr<HealthServer>(new HealthServer(std::move(server), profile.stopped_line));
}

// server_ is declared before thread_, so it is ready when the thread starts. The thread keeps only
// a view of stopped_line, whose text must outlive it.
HealthServer::HealthServer(http::Server server, std::string_view stopped_line)
    : server_(std::move(server)), thread_([this, stopped_line] {
        server_.run();
        log_warn("{}", stopped_line);
      }) {}

// Stops the server first, since join() waits until run() returns. Without join(), destroying the
// running thread would end the program. An earlier stop() does no harm.
HealthServer::~HealthServer() {
  stop();
  thread_.join();
}
