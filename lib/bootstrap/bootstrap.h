#pragma once
// The first step of the server and its workers: logging, configuration files, and where the process runs.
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

// What programs log unless LOG_FILTER says otherwise.
inline constexpr std::string_view default_log_filter =
    "http_server=info,mysql::=warn,http_client=warn,"
    "lumora_web::threads::db_health_checker_thread::db_health_checker_thread=warn,"
    "http_server_common::request::get_request_ip=info,info";

struct BootstrapSettings {
  std::string_view application_name;
  // Searched for APPLICATION.common.env and those of the environment. Relative ones start at the working directory and
  // at the root of the checkout. What is set already wins, so an earlier file wins over a later one.
  std::vector<std::filesystem::path> config_directories = {};
  std::string_view log_filter = default_log_filter;
  bool with_dotenv = false;  // load a plain ".env" first
};
Result<ContainerEnvironment> bootstrap(const BootstrapSettings& settings);

std::string hostname_or(std::string_view fallback);

// What main returns: 0, or 1 after the error and its causes went to standard error.
int exit_status_of(const Result<void>& outcome);
