#include "service/job/worker/worker.h"

#include "api_clients/rootly_client/rootly_client.h"
#include "lib/easyenv/env.h"
#include "lib/easyenv/init.h"
#include "lib/easyenv/logging.h"
#include "lib/log/log.h"
#include "lib/mysql/first_connection.h"
#include "lib/shared_env_var_config/shared_env_var_config.h"

// Returns the name of the worker, such as "some-job".
static std::string name_of(const WorkerProfile& profile) {
  std::string name(profile.folder.substr(profile.folder.rfind('/') + 1));
  std::ranges::replace(name, '_', '-');
  return name;
}

// Returns the name for log lines, such as "Some job".
static std::string title_of(const WorkerProfile& profile) {
  auto title = name_of(profile);
  std::ranges::replace(title, '-', ' ');
  title[0] = static_cast<char>(std::toupper(title[0]));
  return title;
}

// Connects immediately, so that the worker doesn't start if the database can't be reached.
static Result<mysql::Pool> connect_to_database(size_t max_connections) {
  auto url = env_get_mysql_connection_string_or_default();
  log_info("Connecting to database...");
  auto pool = TRY(mysql::connect({.url = url, .max_connections = max_connections}));
  log_info("Connected to MySQL.");
  return pool;
}

static Result<ContainerEnvironment> begin_with_one_file(const WorkerProfile& profile) {
  end_on_stop_signals();
  (void)load_plain_dotenv();
  (void)load_dotenv_found_upwards(profile.settings_file);  // it may be missing
  easyenv::init_env_logger(std::string(default_log_filter));
  log_info("{}", profile.hostname_line);
  return ContainerEnvironment{.hostname = hostname_or(name_of(profile))};
}

static Result<ContainerEnvironment> begin_with_config_directories(const WorkerProfile& profile) {
  return bootstrap({
      .application_name = name_of(profile),
      .config_directories = {".", "./config", std::filesystem::path(profile.folder) / "config"},
      .with_dotenv = profile.with_dotenv,
  });
}

Result<Worker> Worker::start_up(const WorkerProfile& profile) {
  bool has_one_file = !profile.settings_file.empty();
  auto container = TRY(has_one_file ? begin_with_one_file(profile) : begin_with_config_directories(profile));
  log_info("Hostname: {}", container.hostname);
  if (!has_one_file)  // only to log a warning if the cluster doesn't set them
    for (const char* name : {"K8S_NODE_NAME", "K8S_POD_NAME"}) (void)get_env_string_optional(name);
  auto pool = TRY(connect_to_database(profile.mysql_connections));
  if (!has_one_file) TRY(get_env_string_required("SERVER_ENVIRONMENT"));  // only the server has a default
  return Worker(profile, std::move(container), std::move(pool));
}

Worker::Worker(const WorkerProfile& profile, ContainerEnvironment container, mysql::Pool mysql)
    : container(std::move(container)), mysql(std::move(mysql)), profile_(profile) {}

void Worker::begin() {
  set_on_stop_signals(stop_flag);
  if (profile_.raises_alerts) start_pager();
  if (profile_.health_server) start_health_server();
  watch_for_stop();
}

void Worker::start_pager() {
  pager = build_pager(name_of(profile_), container.server_environment, container.hostname);
  log_info("Spawning pager worker.");
  threads_.emplace_back([pager = pager] { pager.run_worker(); });
}

void Worker::start_health_server() {
  auto server = HealthServer::start(*profile_.health_server, {job_stats, pager, container.hostname});
  if (server) health_server_ = *std::move(server);
  else log_error("HTTP server should not exit. {}", server.error().debug());  // the worker continues without it
}

// Logs the signal and stops the health server immediately, because the worker's loops may take a while to check the
// flag.
void Worker::watch_for_stop() {
  threads_.emplace_back([stop_flag = stop_flag, line = profile_.stop_line, health_server = health_server_.get()] {
    stop_flag.wait();
    if (auto signal = received_stop_signal(); !signal.empty()) log_info("{}", fmt::format(fmt::runtime(line), signal));
    if (health_server) health_server->stop();
  });
}

Worker::~Worker() {
  if (threads_.empty()) return;
  stop_flag.set();
  if (profile_.raises_alerts) {
    log_info("Shutting down pager worker...");
    pager.shutdown_worker();
  }
  for (auto& thread : threads_) thread.join();
  log_info("{} exiting.", title_of(profile_));
}
