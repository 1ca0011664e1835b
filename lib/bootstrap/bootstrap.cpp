#include "lib/bootstrap/bootstrap.h"

#include <unistd.h>

#include <climits>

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

static Result<ServerEnvironment> read_server_environment() {
  auto text = read_variable("SERVER_ENVIRONMENT");
  if (!text) return ServerEnvironment::Development;
  auto environment = from_str<ServerEnvironment>(*text);
  if (!environment) return fail("couldn't parse environment: " + debug(*text));
  return *environment;
}

static std::vector<std::string> config_files(std::string_view application, ServerEnvironment environment) {
  auto named = [&](std::string_view kind) { return fmt::format("{}.{}.env", application, kind); };
  if (environment == ServerEnvironment::Production) return {named("common"), named("production")};
  return {named("common"), named("development"), named("development-secrets")};
}

static std::vector<fs::path> places_of(const std::vector<fs::path>& directories) {
  auto root = find_repository_root();
  auto places = directories;
  if (root)
    for (auto& directory : directories)
      if (directory.is_relative()) places.push_back(*root / directory);
  return places;
}

static Result<void> load_config_files(const BootstrapSettings& settings, ServerEnvironment environment) {
  auto places = places_of(settings.config_directories);
  for (auto& file : config_files(settings.application_name, environment))
    for (auto& place : places) {
      std::error_code error;
      if (fs::exists(place / file, error)) TRY(load_config_file(place / file));
    }
  return {};
}

Result<ContainerEnvironment> bootstrap(const BootstrapSettings& settings) {
  if (settings.with_dotenv) init_all_with_default_logging(std::string(settings.log_filter));
  else easyenv::init_env_logger(std::string(settings.log_filter));

  ContainerEnvironment container;
  container.server_environment = TRY(read_server_environment());
  log_info("Currently deployed in environment: {}", container.server_environment);

  container.hostname = hostname_or(fmt::format("{}-unknown", settings.application_name));
  container.cluster_name = get_env_string_or_default("K8S_CLUSTER_NAME", "unknown-cluster");
  container.is_on_prem = get_env_bool_or_default("IS_ON_PREM", false);
  log_info("Is on premises? {}", container.is_on_prem);

  TRY(load_config_files(settings, container.server_environment));
  // Libraries and child programs know only TMPDIR.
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
