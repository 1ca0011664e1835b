#pragma once
// The common part of all workers. The `main.cpp` of a worker contains only what is specific to it:
//
//   static Result<void> run() {
//     auto worker = TRY(Worker::start_up({.folder = "service/job/some_job", .raises_alerts = true}));
//     auto interval = TRY(get_env_millis("SOME_INTERVAL_MILLIS", 5000));  // its own settings
//     worker.begin();
//     while (!worker.stop_flag.is_set()) {
//       ...
//       worker.stop_flag.pause(interval);
//     }
//     return {};
//   }
//
//   int main() { return exit_status_of(run()); }
#include "lib/bootstrap/bootstrap.h"
#include "lib/jobs_common/health_server.h"
#include "lib/jobs_common/job_stats.h"
#include "lib/jobs_common/stop_flag.h"
#include "lib/mysql/mysql.h"
#include "lib/pager/pager.h"

// The differences between the workers.
struct WorkerProfile {
  std::string_view folder;  // contains the worker's sources; its last part is the worker's name
  // Only set for the older workers, which read their settings from `.env` and this file, and don't need
  // SERVER_ENVIRONMENT. The others read the files that bootstrap() finds in the working directory, its config/ and the
  // folder's config/.
  std::string_view settings_file = {};
  std::string_view hostname_line = "Obtaining hostname...";  // only logged by the older workers
  bool with_dotenv = false;
  size_t mysql_connections = 2;
  bool raises_alerts = false;
  std::optional<HealthServerProfile> health_server = HealthServerProfile{};
  std::string_view stop_line = "Received shutdown signal. Shutting down...";  // {} is replaced by the signal's name
};

class Worker {
 public:
  // Sets up logging, reads the configuration files and the environment, and connects to the database. Starts no
  // threads.
  static Result<Worker> start_up(const WorkerProfile& profile);

  // Call this after reading the worker's own settings. From then on, alerts are sent, the health endpoint responds, and
  // signals set the stop flag. All of this ends when the worker is destroyed.
  void begin();

  Worker(Worker&&) noexcept = default;  // only before begin()
  ~Worker();

  ContainerEnvironment container;
  mysql::Pool mysql;
  Pager pager;
  JobStats job_stats;
  StopFlag stop_flag;

 private:
  Worker(const WorkerProfile& profile, ContainerEnvironment container, mysql::Pool mysql);
  void start_pager();
  void start_health_server();
  void watch_for_stop();

  WorkerProfile profile_;
  std::unique_ptr<HealthServer> health_server_;
  std::vector<std::thread> threads_;
};
