#pragma once
// What clients are told about generation jobs.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct RequestDetails {
  std::optional<InferenceJobProductCategory> maybe_product_category;
  InferenceCategory inference_category;
  std::optional<std::string> maybe_model_type;
  std::optional<std::string> maybe_model_token;
  std::optional<std::string> maybe_model_title;  // or what the job does
  std::optional<std::string> maybe_raw_inference_text;
  std::optional<std::string> maybe_inference_args;  // the stored JSON, letter for letter
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<StyleTransferName> maybe_style_name;
};

struct ResultDetails {
  std::string entity_type;
  std::string entity_token;
  std::optional<std::string> maybe_batch_token;
  std::string public_bucket_location_or_hash;
  std::optional<std::string> maybe_media_file_public_bucket_prefix;
  std::optional<std::string> maybe_media_file_public_bucket_extension;
  std::optional<uint8_t> maybe_media_file_thumbnail_version;
  std::optional<DateTime> maybe_media_file_created_at;
  bool public_bucket_location_is_hash;
  std::optional<DateTime> maybe_successfully_completed_at;
};

struct UserDetails {
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address;
};

struct GenericInferenceJobStatus {
  InferenceJobToken job_token;
  JobStatusPlus status;
  uint16_t attempt_count;
  std::optional<std::string> maybe_assigned_worker;
  std::optional<std::string> maybe_assigned_cluster;
  std::optional<DateTime> maybe_first_started_at;
  std::optional<FrontendFailureCategory> maybe_frontend_failure_category;
  std::optional<std::string> failure_reason;
  RequestDetails request_details;
  std::optional<ResultDetails> maybe_result_details;  // once there is a result that can be found
  UserDetails user_details;
  bool is_keepalive_required;
  DateTime created_at;
  DateTime updated_at;
  DateTime database_clock;
};

Result<std::optional<GenericInferenceJobStatus>, DatabaseError> get_inference_job_status(Transactor db,
                                                                                         const InferenceJobToken& job);
// In no particular order; unknown tokens are left out.
Result<std::vector<GenericInferenceJobStatus>, DatabaseError> batch_get_inference_job_status(
    Transactor db, const std::vector<InferenceJobToken>& jobs);

struct SessionJobsFilter {
  std::set<JobStatusPlus> include_statuses;  // empty: all
  std::set<JobStatusPlus> exclude_statuses;
};
// The newest 100 jobs of the last 36 hours without those that were dismissed or filtered out, the newest first. A
// visitor sees only jobs made while signed out.
Result<std::vector<GenericInferenceJobStatus>, DatabaseError> list_session_jobs(Transactor db, const UserToken& user,
                                                                                const SessionJobsFilter& filter);
Result<std::vector<GenericInferenceJobStatus>, DatabaseError> list_session_jobs(
    Transactor db, const AnonymousVisitorTrackingToken& visitor, const SessionJobsFilter& filter);

struct InferenceQueueLengthResult {
  uint64_t pending_job_count;
  DateTime present_time;
};
// Jobs that wait, and those of the last five minutes that run.
Result<InferenceQueueLengthResult, DatabaseError> get_pending_inference_job_count(Transactor db);

}  // namespace mysql_queries
