/*
 * Reads the tool's command line in two stages. parse_cli_args looks at the first word to find the
 * operation, and at the next one only for a request for help. The flags are left to the other two
 * parsers, whose command line must begin with the operation's name, because parse_flags uses that
 * word as the program's name. Mistakes in the operation or in a date come back as a Result, while
 * flags go through parse_or_exit.
 */
#include "cli/production/backfill-tool/args.h"

#include "lib/command_line/command_line.h"
#include "lib/time/time.h"

static bool asks_for_help(CommandLine command_line, size_t position) {
  // A position past the end gives an empty word, which is no request for help.
  std::string_view word = position < command_line.size() ? command_line[position] : "";
  return word == "-h" || word == "--help";
}

Result<Args> parse_cli_args(CommandLine command_line) {
  auto command = command_line.empty() ? std::nullopt : find_str<Command>(command_line.front());
  // After another flag, --help asks for the operation's own help, which the parser of its flags prints.
  if (asks_for_help(command_line, command ? 1 : 0)) {
    fmt::print("Usage: backfill-tool SUB_COMMAND\n\nSUB_COMMAND is one of:\n  {}\n",
               fmt::join(words_of(Command{}), "\n  "));
    std::exit(0);
  }
  // A missing operation and an unknown one end in the same error.
  if (!command) return fail("the following required argument was not provided: sub_command");
  return Args{*command};
}

// Here the operation's name takes the place of the program's name.
static void parse_flags(CLI::App& app, CommandLine command_line) {
  // Needs at least one word, since front() of an empty command line is undefined.
  app.name(command_line.front());
  app.failure_message([](const CLI::App* app, const CLI::Error& error) {
    return fmt::format("error: {}\n\nUsage: {} [OPTIONS]\n", error.what(), app->get_name());
  });
  parse_or_exit(app, static_cast<int>(command_line.size()), command_line.data());
}

BackfillUserSpendEventsArgs parse_backfill_user_spend_events_args(CommandLine command_line) {
  CLI::App app(
      "Flags for the `backfill-user-spend-events` sub-command.\n\n"
      "Parsed from the args AFTER the sub-command token, e.g.: "
      "backfill-tool backfill-user-spend-events --since 2026-02-01 --dry-run");
  BackfillUserSpendEventsArgs args;
  // Kept apart from args so that the count below can tell a missing --limit from an explicit 0.
  size_t limit = 0;
  // Must come before the flags are added, because CLI11 copies these defaults into an option when
  // it is created.
  app.option_defaults()->disable_flag_override();  // no "--dry-run=false"
  // The options write directly into args, and the defaults shown in the help are the values that
  // args has at this point.
  app.add_option("--since", args.since,
                 "Only backfill payments whose Stripe object was created on/after this UTC date (YYYY-MM-DD). "
                 "Payments effectively start in February")
      ->type_name("SINCE")
      ->capture_default_str();
  app.add_flag("--dry-run", args.dry_run, "Plan only: enumerate + resolve + report, but do NOT upsert anything");
  app.add_option("--unattributed-report", args.unattributed_report,
                 "CSV path where payments that could not be linked to a user account are written (one row each) for "
                 "manual follow-up")
      ->type_name("UNATTRIBUTED_REPORT")
      ->capture_default_str();
  add_number_option(app, "--limit", limit,
                    "Optional cap on the number of Stripe objects processed per type. For testing against the read "
                    "replica without walking the whole account")
      ->type_name("LIMIT");
  app.add_flag(
      "--deep-attribution", args.deep_attribution,
      "For payments that don't resolve to a user via metadata / ledger / customer links, additionally "
      "interrogate Stripe: retrieve the Customer and use its `user_token` metadata, then fall back to matching "
      "the customer/invoice email against our users table. Costs extra Stripe API calls (cached per "
      "customer), so it's opt-in");
  parse_flags(app, command_line);
  if (app.count("--limit")) args.limit = limit;
  return args;
}

// A missing date is fine and stays empty; only text that can't be parsed is an error.
static Result<std::optional<Date>> date_of(const std::optional<std::string>& text) {
  if (!text) return std::nullopt;
  auto date = parse_date(*text);
  if (!date) return fail("not a date of the form YYYY-MM-DD: " + quoted_text(*text));
  return date;
}

Result<SubArgs> parse_cli_sub_args(CommandLine command_line) {
  CLI::App app;
  // The callback keeps a reference to the caller's variable and runs during parsing, so the
  // variable must live until parse_flags returns.
  auto add = [&](std::string name, std::optional<std::string>& value, std::string help) {
    app.add_option_function<std::string>(
           "--" + name, [&value](const std::string& text) { value = text; }, help)
        ->type_name(name);
  };
  std::optional<std::string> model_token, start_date, end_date;
  add("model-token", model_token, "scope to a model");
  add("start-date", start_date, "the starting date");
  add("end-date", end_date, "the ending date");
  parse_flags(app, command_line);

  SubArgs args;
  if (model_token) args.model_token = ModelWeightToken(*model_token);
  // Dates are converted after parsing, so a bad one is returned to the caller as an error. If both
  // are bad, the start date is reported.
  args.start_date = TRY(date_of(start_date));
  args.end_date = TRY(date_of(end_date));
  return args;
}
