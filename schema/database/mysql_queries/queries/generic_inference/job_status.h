#pragma once
// The status of generation jobs, as clients see it.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct RequestDetails {
  std::optional<InferenceJobProductCategory> maybe_product_category;
  InferenceCategory inference_category;
  std::optional<std::string> maybe_model_type;
  std::optional<std::string> maybe_model_token;
  std::optional<std::string> maybe_model_title;  // if the model has none, the kind of job ("Image Generation")
  std::optional<std::string> maybe_raw_inference_text;
  std::optional<std::string> maybe_inference_args;  // the JSON exactly as it is stored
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
  std::optional<ResultDetails> maybe_result_details;  // set once there is a result and its location is known
  UserDetails user_details;
  bool is_keepalive_required;
  DateTime created_at;
  DateTime updated_at;
  DateTime database_clock;
};

Result<std::optional<GenericInferenceJobStatus>, DatabaseError> get_inference_job_status(Transactor db,
                                                                                         const InferenceJobToken& job);
// Skips unknown tokens. The order of the jobs is unspecified.
Result<std::vector<GenericInferenceJobStatus>, DatabaseError> batch_get_inference_job_status(
    Transactor db, const std::vector<InferenceJobToken>& jobs);

struct SessionJobsFilter {
  std::set<JobStatusPlus> include_statuses;  // if empty, all statuses
  std::set<JobStatusPlus> exclude_statuses;
};
// Reads the newest 100 jobs of the last 36 hours, and returns those that weren't dismissed and pass the filter, newest
// first. A visitor sees only jobs that were created while signed out.
Result<std::vector<GenericInferenceJobStatus>, DatabaseError> list_session_jobs(Transactor db, const UserToken& user,
                                                                                const SessionJobsFilter& filter);
Result<std::vector<GenericInferenceJobStatus>, DatabaseError> list_session_jobs(
    Transactor db, const AnonymousVisitorTrackingToken& visitor, const SessionJobsFilter& filter);

struct InferenceQueueLengthResult {
  uint64_t pending_job_count;
  DateTime present_time;
};
// Counts the waiting jobs, and those running jobs that were created in the last five minutes.
Result<InferenceQueueLengthResult, DatabaseError> get_pending_inference_job_count(Transactor db);

}  // namespace mysql_queries
