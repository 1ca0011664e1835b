/*
 * The result types fall into two groups. ProviderJobDetails and UserJobForModerationResult hold
 * parsed enumerations and typed tokens, while JobForModeration stays close to the stored text. The
 * field names are a contract with the queries in find_jobs.cpp, which name their columns
 * accordingly. A field that is renamed or added here needs a matching column or alias there.
 */
#pragma once
// Finds generation jobs for webhooks, repeated orders and staff.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// Fal and Beeble share this type through the aliases below, so the compiler doesn't notice if the
// result of one lookup is used for the other. The field external_third_party tells them apart.
struct ProviderJobDetails {
  InferenceJobToken job_token;
  JobStatusPlus status;
  // This and the id are not optional although their columns can be NULL, because the query finds
  // rows by comparing both with given values.
  InferenceJobExternalThirdParty external_third_party;
  std::string external_third_party_id;
  // Empty if a visitor who wasn't signed in created the job.
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<DebugLogEventToken> maybe_debug_log_event_token;
  std::optional<PlatformType> maybe_platform_type;
  DateTime created_at;
  DateTime updated_at;
};
using FalJobDetails = ProviderJobDetails;
using BeebleJobDetails = ProviderJobDetails;
Result<std::optional<FalJobDetails>, DatabaseError> get_inference_job_by_fal_id(Transactor db,
                                                                                std::string_view request_id);
Result<std::optional<BeebleJobDetails>, DatabaseError> get_inference_job_by_beeble_id(Transactor db,
                                                                                      std::string_view job_id);

// Returns nullopt if this user has no job with the idempotency token, so the caller can tell a
// first request from a repeated one.
Result<std::optional<InferenceJobToken>, DatabaseError> find_user_job_by_idempotency_token(
    Transactor db, const UserToken& user, std::string_view idempotency_token);

// The fields taken from the wallet ledger are optional because a job without an entry is listed,
// too.
struct UserJobForModerationResult {
  JobStatusPlus job_status;
  std::optional<std::string> job_failure_reason;
  // Negative for a charge: a job that cost 5 credits has -5 here.
  std::optional<int64_t> credits_delta;
  std::optional<WalletLedgerEntryToken> maybe_linked_refund_ledger_token;
  std::optional<MediaFileToken> on_success_result_media_token;
  InferenceJobToken job_token;
  std::optional<WalletLedgerEntryToken> wallet_ledger_entry_token;
  std::optional<WalletLedgerEntryType> wallet_ledger_entry_type;
  std::optional<InferenceJobExternalThirdParty> maybe_external_third_party;
  std::optional<std::string> maybe_external_third_party_id;
  DateTime created_at;
  DateTime updated_at;
};
// Returns all jobs of a user, newest first. If several wallet ledger entries refer to a job, it appears once per entry.
Result<std::vector<UserJobForModerationResult>, DatabaseError> list_user_jobs_for_moderation(Transactor db,
                                                                                             const UserToken& user);

// A row as it is stored. Most enumerations are plain text here, so that staff can see rows with unknown values, too.
struct JobForModeration {
  // The query selects the columns with a star, so these fields must be named like the columns. The
  // exceptions are maybe_job_type and maybe_product_category, for which it has aliases.
  InferenceJobToken token;
  std::string uuid_idempotency_token;
  std::optional<std::string> maybe_job_type;
  std::optional<std::string> maybe_product_category;
  std::string inference_category;
  std::optional<std::string> maybe_external_third_party;
  std::optional<std::string> maybe_external_third_party_id;
  std::optional<std::string> maybe_model_type;
  std::optional<std::string> maybe_model_token;
  std::optional<std::string> maybe_prompt_token;
  std::optional<std::string> maybe_inference_args;
  std::optional<std::string> maybe_download_url;
  std::optional<std::string> on_success_result_entity_type;
  std::optional<std::string> on_success_result_entity_token;
  std::optional<std::string> on_success_result_batch_token;
  // Unlike the visitor's token below, this one is typed.
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address;
  std::string creator_set_visibility;
  std::optional<std::string> maybe_wallet_ledger_entry_token;
  std::optional<std::string> maybe_debug_log_event_token;
  std::string status;
  uint16_t attempt_count;
  std::optional<std::string> failure_reason;
  std::optional<std::string> internal_debugging_failure_reason;
  std::optional<std::string> frontend_failure_category;
  std::optional<std::string> maybe_routing_tag;
  std::optional<std::string> assigned_worker;
  std::optional<std::string> assigned_cluster;
  DateTime created_at;
  DateTime updated_at;
};
// Searches by our own job token, not by a provider's id, and returns nullopt if there is no such
// job.
Result<std::optional<JobForModeration>, DatabaseError> get_job_by_token_for_moderation(Transactor db,
                                                                                       const InferenceJobToken& job);

}  // namespace mysql_queries
