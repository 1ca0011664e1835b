// Cleans up the production database. Staff start it by hand, and each run performs one action.
#include "cli/production/purge-tool/cli_args.h"
#include "cli/production/purge-tool/operations/operations.h"
#include "lib/bootstrap/bootstrap.h"
#include "lib/easyenv/env.h"
#include "lib/easyenv/init.h"
#include "lib/log/log.h"
#include "lib/mysql/first_connection.h"

// Logs the name of the variable instead of the URL, which may contain a password.
static Result<mysql::Pool> get_mysql(const char* url_variable) {
  log_info("Connecting to MySQL {}...", url_variable);
  auto max_connections = TRY(get_env_num<uint32_t>("MYSQL_MAX_CONNECTIONS", 3));
  auto url = TRY(get_env_string_required(url_variable));
  return mysql::connect({.url = url, .max_connections = max_connections});
}

// The order matters: the secrets file is loaded before get_mysql() reads the environment, and the
// arguments are parsed before connecting, so a wrong command line exits without reaching the
// database.
static Result<void> run(int argc, char** argv) {
  fmt::print("purge-tool: hard or soft delete database records\n");
  init_all_with_default_logging();
  TRY(load_config_file_found_upwards(".env-purge-tool-secrets"));
  auto args = parse_cli_args(argc, argv);
  auto mysql = TRY(get_mysql("MYSQL_PRODUCTION_URL"));

  // Without a default case, compilers can warn about an action that isn't handled. Such an action
  // would run the migration below, so a new one needs its own case with a return.
  switch (args.action) {
    case Action::DeleteAllAnonymousUserImages: return delete_all_anonymous_user_images(mysql);
    case Action::DeleteUserFiles: return delete_user_files(args.username, mysql);
    case Action::MigrateMediaFilesEnumValues: break;
  }
  return migrate_media_files_enum_values(mysql);
}

int main(int argc, char** argv) {
  end_on_stop_signals();
  return exit_status_of(run(argc, argv));
}
