#pragma once
// What all workers have in common. A worker's own source then tells its own story:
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

// What varies between the workers.
struct WorkerProfile {
  std::string_view folder;  // of the sources; its last part names the worker
  // The older workers have one file of settings, where the others have those that bootstrap() finds in the folder's
  // config/, and do without SERVER_ENVIRONMENT.
  std::string_view settings_file = {};
  std::string_view hostname_line = "Obtaining hostname...";  // only they log it
  bool with_dotenv = false;
  size_t mysql_connections = 2;
  bool raises_alerts = false;
  std::optional<HealthServerProfile> health_server = HealthServerProfile{};
  std::string_view stop_line = "Received shutdown signal. Shutting down...";  // {}: the signal's name
};

class Worker {
 public:
  // Logging, configuration files, database and environment. Nothing runs beside the caller yet.
  static Result<Worker> start_up(const WorkerProfile& profile);

  // For when the worker's own settings are read: alerts are sent, the health endpoint answers, and signals set the stop
  // flag. All of this ends with the worker.
  void begin();

  Worker(Worker&&) noexcept = default;  // until begin()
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
