#pragma once
// Inserts rows into generic_inference_jobs, the queue between the server and everything that completes generations. If
// the caller passes a transaction, the new row is part of it.
#include "schema/database/mysql_queries/errors.h"
#include "schema/database/mysql_queries/payloads/generic_inference_args.h"
#include "schema/public/enums/models.h"

namespace mysql_queries {

// Estimates of what a job costs us and the user.
struct JobCostEstimates {
  std::optional<uint32_t> maybe_external_third_party_cost_credits;
  std::optional<uint32_t> maybe_external_third_party_cost_usd_cents;
  std::optional<uint32_t> maybe_system_cost_credits;
  std::optional<uint32_t> maybe_system_cost_usd_cents;
};

// All columns that can be set for a new job.
struct InsertFullGenericInferenceJobRecordArgs {
  InferenceJobToken token;
  std::string uuid_idempotency_token;  // from the client; a second job with the same token is rejected
  InferenceJobType job_type{};
  std::optional<InferenceJobExternalThirdParty> maybe_external_third_party;
  std::optional<std::string> maybe_external_third_party_id;  // the provider's id of the request
  std::optional<InferenceJobProductCategory> product_category;
  InferenceCategory inference_category{};
  std::optional<InferenceModelType> maybe_model_type;
  std::optional<std::string> maybe_model_token;
  std::optional<std::string> maybe_input_source_token;
  std::optional<InferenceInputSourceTokenType> maybe_input_source_token_type;
  std::optional<std::string> maybe_download_url;
  std::optional<MediaFileToken> maybe_cover_image_media_file_token;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<WalletLedgerEntryToken> maybe_wallet_ledger_entry_token;
  std::optional<std::string> maybe_raw_inference_text;
  std::optional<GenericInferenceArgs> maybe_inference_args;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address;
  Visibility creator_set_visibility = Visibility::Public;
  std::optional<PlatformType> platform_type;
  JobCostEstimates cost_estimates;
  uint8_t priority_level = 0;
  bool is_keepalive_required = false;
  int32_t max_duration_seconds = 0;
  bool is_debug_request = false;
  std::optional<std::string> maybe_routing_tag;  // trimmed and truncated to 64 bytes
  std::optional<DebugLogEventToken> maybe_debug_log_event_token;
  std::optional<FrontendFailureCategory> frontend_failure_category;
  std::optional<std::string> failure_reason;  // truncated to 255 bytes
  JobStatusPlus status = JobStatusPlus::Pending;
};
// Returns the row's id.
Result<uint64_t, DatabaseQueryError> insert_full_generic_inference_job_record(
    Transactor db, InsertFullGenericInferenceJobRecordArgs job);

struct InsertedJob {
  InferenceJobToken token;
  uint64_t id;
};
// Generates the job's token. `job.token` is ignored.
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job(Transactor db,
                                                                     InsertFullGenericInferenceJobRecordArgs job);

// ---- jobs that providers run ----

// The columns that the caller sets. The functions below add those that depend on the provider.
struct InsertProviderJobArgs {
  std::string uuid_idempotency_token;
  InferenceJobToken token;
  std::optional<std::string> maybe_external_third_party_id;  // webhooks and pollers find the job by it
  std::string creator_ip_address;
  std::optional<GenericInferenceArgs> maybe_inference_args;
  JobCostEstimates cost_estimates;
  std::optional<CommonModelType> maybe_model_type;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<WalletLedgerEntryToken> maybe_wallet_ledger_entry_token;  // not stored for fal, Beeble, Grok, GmiCloud
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::optional<DebugLogEventToken> maybe_debug_log_event_token;
  Visibility creator_set_visibility = Visibility::Public;
  std::optional<PlatformType> platform_type;
  // Set these for a job that failed before it was sent to the provider.
  JobStatusPlus status = JobStatusPlus::Pending;
  std::optional<FrontendFailureCategory> frontend_failure_category;
  std::optional<std::string> failure_reason;
};

// The columns that depend on the provider.
struct ProviderQueue {
  std::optional<InferenceJobExternalThirdParty> maybe_external_third_party;
  InferenceJobType job_type;
  InferenceCategory inference_category;
  std::optional<InferenceJobProductCategory> product_category;
};
Result<uint64_t, DatabaseQueryError> insert_generic_inference_job_for_provider(Transactor db,
                                                                               const ProviderQueue& queue,
                                                                               InsertProviderJobArgs job);

enum class FalJobCategory : uint8_t { Image, Video, Audio, BackgroundRemoval, Object };
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_fal_queue_with_apriori_job_token(
    Transactor db, FalJobCategory category, InsertProviderJobArgs job);
// Generates the job's token. `job.token` is ignored.
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_fal_queue(Transactor db,
                                                                                   FalJobCategory category,
                                                                                   InsertProviderJobArgs job);
// Inserts an image job that failed before it was sent to fal.
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_fal_queue_mock_failure(
    Transactor db, FrontendFailureCategory failure, std::string failure_reason, InsertProviderJobArgs job);

// Our accounts at the partner site Vezero.
enum class VezeroWebQueue : uint8_t { Main, Alt, Bpu };
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_vezero_web_queue_with_apriori_job_token(
    Transactor db, VezeroWebQueue queue, InsertProviderJobArgs job);
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_vezero_web_character_with_apriori_job_token(
    Transactor db, InsertProviderJobArgs job);

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_worldlabs_queue_with_apriori_job_token(
    Transactor db, InsertProviderJobArgs job);
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_beeble_queue_with_apriori_job_token(
    Transactor db, InsertProviderJobArgs job);
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_grok_api(Transactor db,
                                                                                  InsertProviderJobArgs job);
Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_gmicloud(Transactor db,
                                                                                  InsertProviderJobArgs job);

}  // namespace mysql_queries
