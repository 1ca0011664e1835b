/*
 * Loads configuration files at the start of a program and reports the outcome. The plain ".env" is
 * optional and its result is printed, because logging isn't set up yet. The other files are loaded
 * through logged(), which reports failures to the log.
 */
#include "lib/easyenv/init.h"

#include "lib/easyenv/logging.h"
#include "lib/log/log.h"
#include "lib/reflect/type.h"

std::string InitError::display() const {
  switch (kind) {
    case Kind::IoError: return "InitError::IoError";
    case Kind::DotEnvError: return "InitError::DotEnvError";
    case Kind::NoConfigFileFoundError: break;
  }
  return "InitError::NoConfigFileFoundError";
}

Result<void> load_plain_dotenv() {
  constexpr std::string_view name = ".env";
  auto loaded = load_dotenv_found_upwards(name);
  if (loaded) fmt::print("dotenv configs initialized\n");
  else fmt::print("Could not initialize dotenv: {}\n", debug(loaded.error().message()));
  std::fflush(stdout);
  // A missing file and a bad one both arrive as errors, so a second search tells them apart.
  if (!find_file_upwards(name)) return {};  // a missing file is no error
  return loaded;
}

void init_all_with_default_logging(std::optional<std::string> default_filter) {
  (void)load_plain_dotenv();
  // Must come after the file is loaded, so that a LOG_FILTER in it takes effect.
  easyenv::init_env_logger(std::move(default_filter));
}

static Result<void, InitError> logged(const Result<void>& loaded, std::string_view path) {
  if (loaded) return {};
  // The reason is logged here because InitError carries only a kind.
  log_error("Could not read env config from path {} : {}", debug(path), debug(loaded.error().message()));
  return fail(InitError{InitError::Kind::DotEnvError});
}

Result<void, InitError> load_config_file_found_upwards(std::string_view file_name) {
  return logged(load_dotenv_found_upwards(file_name), file_name);
}

Result<void, InitError> load_config_file(const std::filesystem::path& file) {
  return logged(load_dotenv(file), file.string());
}
