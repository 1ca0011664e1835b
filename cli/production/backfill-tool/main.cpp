// Recalculates statistics: spend events from Stripe's data, and the daily usage counts of model weights.
#include <fmt/chrono.h>

#include "cli/production/backfill-tool/operations/backfill_user_spend_events/backfill_user_spend_events.h"
#include "cli/production/backfill-tool/operations/calculate_usages.h"
#include "cli/production/backfill-tool/settings.h"
#include "lib/bootstrap/bootstrap.h"
#include "lib/easyenv/env.h"
#include "lib/log/line_format.h"

// The time is local and has no offset, unlike the start date of a backfill, which is in UTC.
static std::string log_line(std::string_view level_name, std::string_view message) {
  return fmt::format("{:%Y-%m-%dT%H:%M:%S} [{}] {}\n", fmt::localtime(std::time(nullptr)), level_name, message);
}

static Result<void> backfill_spend_events(CommandLine command_line) {
  // Comes first so that a request for help or an invalid flag ends the process before any
  // connection is set up.
  auto args = parse_backfill_user_spend_events_args(command_line);
  auto read_pool = TRY(get_mysql("MYSQL_READ_URL"));
  auto write_pool = TRY(get_mysql("MYSQL_WRITE_URL"));
  stripe::StripeApi stripe(TRY(get_env_string_required("STRIPE_ZENTILE_SECRET_KEY")));
  return backfill_user_spend_events(args, read_pool, write_pool, stripe);
}

// The two operations that use this differ only in count_usages, the query that counts one day.
static Result<void> backfill_usages(CommandLine command_line, CountUsages count_usages) {
  auto pool = TRY(get_mysql("MYSQL_PRODUCTION_URL"));
  return calculate_usages(TRY(parse_cli_sub_args(command_line)), pool, count_usages);
}

static Result<void> run(CommandLine command_line) {
  auto args = TRY(parse_cli_args(command_line));
  // With an error code, current_path returns an empty path on failure instead of throwing. The
  // file's name is then used as a relative path.
  std::error_code without_directory;
  auto secrets = std::filesystem::current_path(without_directory) / ".env-backfill-tool-secrets";
  log_info("Loading secrets from: {}", secrets.string());
  // Must precede the dispatch, because the operations read their database URLs and Stripe key from
  // the environment.
  TRY(load_secrets_file(secrets));

  log_info("dispatching command: {}", debug(args));
  switch (args.sub_command) {
    case Command::BackfillUserSpendEvents: return backfill_spend_events(command_line);
    case Command::CalculateLegacyTtsResultsUsages:
      return backfill_usages(command_line, mysql_queries::count_all_legacy_model_usages_on_date);
    case Command::CalculateModelWeightsUsages:
      return backfill_usages(command_line, mysql_queries::count_all_model_usages_on_date);
  }
  // Each command returns above. A new one needs its own case, or reaching this line is undefined
  // behavior.
  std::unreachable();
}

int main(int argc, char** argv) {
  end_on_stop_signals();
  // Printed and flushed before anything can fail, so help and errors come after it.
  std::puts("backfill-tool: run backfill or migration operations");
  std::fflush(stdout);
  logging::set_line_format(log_line);
  return exit_status_of(run(CommandLine(argv + 1, argv + argc)));
}
