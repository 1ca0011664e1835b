#pragma once
// The command line: first the operation's name, then that operation's own flags. Asking for help ends the process with
// status 0, a wrong flag with 2.
#include <span>

#include "lib/reflect/type.h"
#include "schema/public/tokens/tokens.h"

using CommandLine = std::span<const char* const>;  // behind the program's name

enum class Command : uint8_t { BackfillUserSpendEvents, CalculateLegacyTtsResultsUsages, CalculateModelWeightsUsages };
constexpr auto words_of(Command) {
  return words("backfill-user-spend-events", "calculate-legacy-tts-results-usages", "calculate-model-weights-usages");
}

struct Args {
  Command sub_command;
};
Result<Args> parse_cli_args(CommandLine command_line);

struct BackfillUserSpendEventsArgs {
  std::string since = "2026-02-01";
  bool dry_run = false;
  std::string unattributed_report = "unattributed_payments.csv";
  std::optional<size_t> limit;
  bool deep_attribution = false;
};
BackfillUserSpendEventsArgs parse_backfill_user_spend_events_args(CommandLine command_line);

// Of both operations that count usages.
struct SubArgs {
  std::optional<ModelWeightToken> model_token;
  std::optional<Date> start_date, end_date;
};
Result<SubArgs> parse_cli_sub_args(CommandLine command_line);
