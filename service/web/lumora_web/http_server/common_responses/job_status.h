#pragma once
// The state of a generation job in responses: its request, its progress and its result.
#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

struct JobDetailsLivePortraitRequest {
  std::string source_media_file_token, face_driver_media_file_token;
};

struct JobDetailsLipsyncRequest {
  std::string audio_source_token, image_or_video_source_token;
};

struct JobRequestDetails {
  InferenceCategory inference_category;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<std::string> maybe_model_type, maybe_model_token, maybe_model_title, maybe_raw_inference_text;
  std::optional<StyleTransferName> maybe_style_name;
  std::optional<JobDetailsLivePortraitRequest> maybe_live_portrait_details;
  std::optional<JobDetailsLipsyncRequest> maybe_lipsync_details;
};

// A field that only the session's list of jobs contains, where it may be null. All other responses omit it.
template <class T>
using InSessionList = reflect::OmitEmpty<std::optional<T>>;

struct JobStatusDetails {
  JobStatusPlus status;
  std::optional<std::string> maybe_extra_status_description;  // written by the worker
  std::optional<std::string> maybe_assigned_worker, maybe_assigned_cluster;
  std::optional<DateTime> maybe_first_started_at;
  InSessionList<uint64_t> maybe_current_execution_duration_seconds;
  uint8_t attempt_count;
  bool requires_keepalive;
  // In the session's list, this contains only categories that old clients know.
  std::optional<FrontendFailureCategory> maybe_failure_category;
  InSessionList<FrontendFailureCategory> maybe_failure_category_updated;
  InSessionList<std::string> maybe_failure_message;
  uint8_t progress_percentage;
};

struct JobResultDetails {
  std::string entity_type, entity_token;
  InSessionList<std::string> maybe_batch_token;
  std::optional<std::string> maybe_public_bucket_media_path;
  MediaLinks media_links;
  std::optional<DateTime> maybe_successfully_completed_at;
};

struct JobStatusPayload {
  InferenceJobToken job_token;
  JobRequestDetails request;
  JobStatusDetails status;
  std::optional<JobResultDetails> maybe_result;
  DateTime created_at, updated_at;
};

JobStatusPayload job_status_payload(const mysql_queries::GenericInferenceJobStatus& job, const MediaHost& host);
// Also sets the fields that only the session's list of jobs contains.
JobStatusPayload session_job_status_payload(const mysql_queries::GenericInferenceJobStatus& job, const MediaHost& host);

// Returns the progress in percent, estimated from the time that such jobs usually take.
uint8_t estimate_job_progress(const mysql_queries::GenericInferenceJobStatus& job);

// Returns the tokens of the jobs that stop when no client asks for their status any more.
std::vector<std::string> jobs_requiring_keepalive(const std::vector<mysql_queries::GenericInferenceJobStatus>& jobs);
