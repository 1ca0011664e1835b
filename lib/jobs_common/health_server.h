#pragma once
// The HTTP server with which a worker responds to the health checks of the container platform. GET /_status returns
// statistics, with status 500 if too many jobs in a row have failed.
#include <thread>

#include "lib/http_server/http_server.h"
#include "lib/jobs_common/job_stats.h"
#include "lib/pager/pager.h"

// The settings that differ between the workers.
struct HealthServerProfile {
  std::string_view default_address = "0.0.0.0:12345";
  uint64_t default_workers = 2;
  std::optional<NotificationUrgency> alert_when_unhealthy = {};  // one alert per failed health check
  bool is_required = false;                                      // ends the process if the address can't be bound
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
  // Reads HTTP_BIND_ADDRESS, HTTP_NUM_WORKERS and CONSECUTIVE_FAILURE_UNHEALTHY_THRESHOLD. Serves requests on a new
  // thread until stop() is called or this object is destroyed.
  static Result<std::unique_ptr<HealthServer>> start(const HealthServerProfile& profile, HealthReporter reporter);
  ~HealthServer();

  std::string address() const { return server_.address(); }
  void stop() { server_.stop(); }

 private:
  HealthServer(http::Server server, std::string_view stopped_line);
  http::Server server_;
  std::thread thread_;
};
