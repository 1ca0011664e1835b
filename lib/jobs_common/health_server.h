#pragma once
// A worker's answer to the probes of the container platform: GET /_status tells how it fares, with status 500 once too
// many jobs in a row have failed.
#include <thread>

#include "lib/http_server/http_server.h"
#include "lib/jobs_common/job_stats.h"
#include "lib/pager/pager.h"

// What differs between the workers.
struct HealthServerProfile {
  std::string_view default_address = "0.0.0.0:12345";
  uint64_t default_workers = 2;
  std::optional<NotificationUrgency> alert_when_unhealthy = {};  // one for every probe that finds it so
  bool is_required = false;                                      // an address in use ends the process
  std::string_view starting_line = "Starting HTTP service (for k8s health checking).";
  std::string_view stopped_line = "HTTP server thread is shut down.";
};

struct HealthReporter {
  JobStats job_stats;
  Pager pager;
  std::string hostname;
};

class HealthServer {
 public:
  // Reads HTTP_BIND_ADDRESS, HTTP_NUM_WORKERS and CONSECUTIVE_FAILURE_UNHEALTHY_THRESHOLD, and serves on a thread of
  // its own until stop() or the end of this object.
  static Result<std::unique_ptr<HealthServer>> start(const HealthServerProfile& profile, HealthReporter reporter);
  ~HealthServer();

  std::string address() const { return server_.address(); }
  void stop() { server_.stop(); }

 private:
  HealthServer(http::Server server, std::string_view stopped_line);
  http::Server server_;
  std::thread thread_;
};
