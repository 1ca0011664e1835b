#include "lib/bootstrap/bootstrap.h"

#include <sys/resource.h>
#include <unistd.h>

#include <climits>
#include <csignal>

#include "lib/easyenv/env.h"
#include "lib/easyenv/init.h"
#include "lib/easyenv/logging.h"
#include "lib/easyenv/repository_root.h"
#include "lib/easyenv/variable.h"
#include "lib/files/temporary_folder.h"
#include "lib/log/log.h"
#include "lib/reflect/type.h"
#include "lib/text/utf8.h"

namespace fs = std::filesystem;

// Returns Development if SERVER_ENVIRONMENT is unset, and nullopt if it is invalid.
static std::optional<ServerEnvironment> read_server_environment() {
  auto environment = from_str<ServerEnvironment>(read_variable("SERVER_ENVIRONMENT").value_or("development"));
  return environment ? std::optional(*environment) : std::nullopt;
}

static std::vector<fs::path> places_of(const std::vector<fs::path>& directories) {
  auto root = find_repository_root();
  auto places = directories;
  if (root)
    for (auto& directory : directories)
      if (directory.is_relative()) places.push_back(*root / directory);
  return places;
}

static Result<void> load_config_files(const BootstrapSettings& settings, std::string_view kind) {
  auto file = fmt::format("{}.{}.env", settings.application_name, kind);
  for (auto& place : places_of(settings.config_directories)) {
    std::error_code error;
    if (fs::exists(place / file, error)) TRY(load_config_file(place / file));
  }
  return {};
}

// Loads the common file first, because it may set the environment. Only then chooses the other files, so that
// production never gets the made-up secrets of development.
static Result<ServerEnvironment> load_configuration(const BootstrapSettings& settings) {
  if (!read_server_environment())
    return fail("couldn't parse environment: " + debug(read_variable("SERVER_ENVIRONMENT").value_or("")));
  TRY(load_config_files(settings, "common"));
  if (read_server_environment() == ServerEnvironment::Production) TRY(load_config_files(settings, "production"));
  else
    for (auto kind : {"development", "development-secrets"}) TRY(load_config_files(settings, kind));
  if (auto environment = read_server_environment()) return *environment;
  return fail("invalid server environment");
}

// Raises the limit on file descriptors to the maximum. It is usually 1,024, and each connection and each open file
// needs one.
static void allow_all_descriptors() {
  rlimit descriptors;
  getrlimit(RLIMIT_NOFILE, &descriptors);
  descriptors.rlim_cur = descriptors.rlim_max;
  setrlimit(RLIMIT_NOFILE, &descriptors);
}

// Returns whether the server may start although its ".env" can't be read to the end. If SERVER_ENVIRONMENT is not set
// yet, it may not, because the rest of the file may say that this is production. In development, the file may be an
// unrelated one in a parent folder. In production, only a file that this process isn't allowed to open is ignored,
// because the service manager may have read it instead.
static bool may_ignore_bad_dotenv() {
  if (!read_variable("SERVER_ENVIRONMENT")) return false;
  if (read_server_environment() == ServerEnvironment::Development) return true;
  auto file = find_file_upwards(".env");
  return file && access(file->c_str(), R_OK) != 0;
}

Result<ContainerEnvironment> bootstrap(const BootstrapSettings& settings) {
  end_on_stop_signals();
  if (settings.with_dotenv) {
    auto loaded = load_plain_dotenv();
    if (settings.rejects_bad_dotenv && !may_ignore_bad_dotenv()) TRY(std::move(loaded));
  }
  auto environment = load_configuration(settings);
  easyenv::init_env_logger(std::string(settings.log_filter));  // only now, because the files may set LOG_FILTER

  ContainerEnvironment container;
  container.server_environment = TRY(std::move(environment));
  log_info("Currently deployed in environment: {}", container.server_environment);

  container.hostname = hostname_or(fmt::format("{}-unknown", settings.application_name));
  container.cluster_name = get_env_string_or_default("K8S_CLUSTER_NAME", "unknown-cluster");
  container.is_on_prem = get_env_bool_or_default("IS_ON_PREM", false);
  log_info("Cluster name: {}", container.cluster_name);
  log_info("Is on premises? {}", container.is_on_prem);

  allow_all_descriptors();
  // Libraries and child processes only read TMPDIR.
  if (read_variable("TEMP_DIR")) setenv("TMPDIR", temporary_folder().c_str(), 1);
  return container;
}

std::string hostname_or(std::string_view fallback) {
  char name[HOST_NAME_MAX + 1] = {};
  if (gethostname(name, sizeof name - 1) != 0 || !is_utf8(name)) return std::string(fallback);
  return name;
}

int exit_status_of(const Result<void>& outcome) {
  if (outcome) return 0;
  fmt::print(stderr, "Error: {}\n", outcome.error().debug());
  return 1;
}

void end_on_stop_signals() {
  if (getpid() != 1) return;  // everywhere else, this is the default
  for (int number : {SIGINT, SIGTERM, SIGQUIT}) signal(number, [](int received) { _exit(128 + received); });
}
