#pragma once
// The command line: the name of an operation, followed by that operation's flags. The process exits with status 0 after
// it has printed help, and with 2 if a flag is invalid.
#include <span>

#include "lib/reflect/type.h"
#include "schema/public/tokens/tokens.h"

using CommandLine = std::span<const char* const>;  // without the program's name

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

// The flags of both operations that count usages.
struct SubArgs {
  std::optional<ModelWeightToken> model_token;
  std::optional<Date> start_date, end_date;
};
Result<SubArgs> parse_cli_sub_args(CommandLine command_line);
