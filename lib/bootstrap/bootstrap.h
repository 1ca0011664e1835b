#pragma once
// The first step of the server and its workers: loads configuration files, sets up logging, and finds out where the
// process runs.
#include <filesystem>
#include <string>
#include <vector>

#include "lib/bootstrap/server_environment.h"
#include "lib/result/result.h"

struct ContainerEnvironment {
  std::string hostname, cluster_name;
  ServerEnvironment server_environment = ServerEnvironment::Development;
  bool is_on_prem = false;
};

// The log filter of programs for which LOG_FILTER is not set.
inline constexpr std::string_view default_log_filter =
    "http_server=info,mysql::=warn,http_client=warn,"
    "lumora_web::threads::db_health_checker_thread::db_health_checker_thread=warn,"
    "http_server_common::request::get_request_ip=info,info";

struct BootstrapSettings {
  std::string_view application_name;
  // The directories that are searched for APPLICATION.common.env and the files of the environment. Relative ones are
  // tried from the working directory, then from the root of the checkout. Variables that are already set are not
  // overwritten, so an earlier file wins over a later one.
  std::vector<std::filesystem::path> config_directories = {};
  std::string_view log_filter = default_log_filter;
  bool with_dotenv = false;  // load a plain ".env" first
  // Fail if that file has a mistake, unless SERVER_ENVIRONMENT is already set to development.
  bool rejects_bad_dotenv = false;
};
Result<ContainerEnvironment> bootstrap(const BootstrapSettings& settings);

std::string hostname_or(std::string_view fallback);

// Returns the exit status for main(): 0, or 1 after printing the error and its causes to standard error.
int exit_status_of(const Result<void>& outcome);

// Lets SIGINT, SIGTERM and SIGQUIT end a program that is the first process of a container. The kernel ignores them
// there unless the program handles them, so Ctrl-C would have no effect. The server and the workers call this before
// they wait for anything, and replace the handlers when they are ready to stop in order.
void end_on_stop_signals();
