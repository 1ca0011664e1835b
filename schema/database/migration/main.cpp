// migrate_database: creates the database that MYSQL_URL names, or brings it up to date.
#include "lib/bootstrap/bootstrap.h"
#include "lib/command_line/help.h"
#include "lib/easyenv/init.h"
#include "lib/shared_env_var_config/shared_env_var_config.h"
#include "schema/database/migration/migrate.h"

static constexpr std::string_view help =
    "migrate_database: creates the database that the variable MYSQL_URL names, or brings its tables up to date.\n"
    "It takes no arguments.";

int main(int argc, char** argv) {
  end_on_stop_signals();
  // This has to come before the migration, so that asking for help changes no database. Other
  // arguments are ignored: "migrate_database now" migrates, too.
  exit_if_help_requested(argc, argv, help);
  init_all_with_default_logging("info,mysql=warn");
  // The outcome becomes the exit status, so a calling script can tell whether the migration
  // failed.
  return exit_status_of(migrate(env_get_mysql_connection_string_or_default(), all_migrations()));
}
