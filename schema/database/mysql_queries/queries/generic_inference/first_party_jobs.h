#pragma once
// Jobs for Minimax H3 videos, which our own worker generates. The worker is not part of this repository. It claims the
// oldest pending job of a model, and later reports a result or a failure.
#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"

namespace mysql_queries {

enum class FirstPartyMinimaxH3Model : uint8_t { Turbo, Ultra };
constexpr auto words_of(FirstPartyMinimaxH3Model) { return words("turbo", "ultra"); }
constexpr InferenceJobType job_type_of(FirstPartyMinimaxH3Model model) {
  return model == FirstPartyMinimaxH3Model::Turbo ? InferenceJobType::ZentileMinimaxH3Turbo
                                                  : InferenceJobType::ZentileMinimaxH3Ultra;
}
// An SQL condition that is true for the jobs of all these models.
constexpr std::string_view is_first_party_minimax_h3_job =
    "job_type IN ('zentile_minimax_h3_turbo', 'zentile_minimax_h3_ultra')";

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_first_party_minimax_h3_with_apriori_job_token(
    Transactor db, FirstPartyMinimaxH3Model model, InsertProviderJobArgs job);

struct PendingFirstPartyMinimaxH3Job {
  InferenceJobToken job_token;
  std::optional<PromptToken> maybe_prompt_token;
};
// Returns the oldest pending job that no other transaction has locked, and locks it. Mark it as started in the same
// transaction.
Result<std::optional<PendingFirstPartyMinimaxH3Job>, DatabaseError>
select_pending_first_party_minimax_h3_job_for_update(mysql::Transaction& transaction, FirstPartyMinimaxH3Model model);

struct FirstPartyMinimaxH3JobDetails {
  InferenceJobToken job_token;
  JobStatusPlus status;
  std::optional<InferenceJobType> job_type;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<DebugLogEventToken> maybe_debug_log_event_token;
  std::optional<PlatformType> maybe_platform_type;
  std::optional<WalletLedgerEntryToken> maybe_wallet_ledger_entry_token;
  std::optional<MediaFileToken> maybe_result_media_file_token;
};
// Returns nullopt if the job doesn't exist or is of another kind.
Result<std::optional<FirstPartyMinimaxH3JobDetails>, DatabaseError> get_first_party_minimax_h3_job_by_token(
    Transactor db, const InferenceJobToken& job);

}  // namespace mysql_queries
