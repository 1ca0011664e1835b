// The status of jobs for programs with an API key, which see less than the web site. Any key may read a job whose token
// it knows.
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/endpoints/jobs/poll_jobs.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/job_keepalives.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct OmniApiJobRequestDetails {
  InferenceCategory inference_category;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<std::string> maybe_model_type, maybe_model_token;
};

struct OmniApiJobStatusDetails {
  JobStatusPlus status;
  std::optional<DateTime> maybe_first_started_at;
  std::optional<FrontendFailureCategory> maybe_failure_category;
  uint8_t progress_percentage;
};

struct OmniApiJobResultDetails {
  std::string entity_type, entity_token;
  MediaLinks media_links;
  std::optional<DateTime> maybe_successfully_completed_at;
};

struct OmniApiJobStatusPayload {
  InferenceJobToken job_token;
  OmniApiJobRequestDetails request;
  OmniApiJobStatusDetails status;
  std::optional<OmniApiJobResultDetails> maybe_result;
  DateTime created_at, updated_at;
};

// The binding must name as many parts as JobStatusPayload has fields. A new field there stops this
// from compiling until someone decides whether programs may see it. The nested parts are copied
// one by one instead, so a new field inside them stays out of the answer until it is added here.
OmniApiJobStatusPayload for_programs(const JobStatusPayload& job) {
  const auto& [token, request, status, result, created_at, updated_at] = job;
  // The values are matched by position, so their order must follow the fields of the structs
  // above.
  OmniApiJobStatusPayload payload{
      token,
      {request.inference_category, request.maybe_prompt_token, request.maybe_model_type, request.maybe_model_token},
      {status.status, status.maybe_first_started_at, status.maybe_failure_category, status.progress_percentage},
      std::nullopt,
      created_at,
      updated_at};
  // A job without a result keeps nullopt, so a program can tell it from a job whose result has
  // empty fields.
  if (result)
    payload.maybe_result = {result->entity_type, result->entity_token, result->media_links,
                            result->maybe_successfully_completed_at};
  return payload;
}

struct OmniApiGetJobStatusSuccessResponse {
  bool success = true;
  OmniApiJobStatusPayload state;
};

Result<OmniApiGetJobStatusSuccessResponse, CommonWebError> get_job_status(Call& call,
                                                                          PathToken<InferenceJobToken> token) {
  TRY(require_api_key_user(call));
  // The trimmed text is only compared, so " None " gives 404 without a query, while any other
  // token reaches the query untrimmed.
  if (trim(token->text) == "None") return fail(CommonWebError::NotFound);
  // A failed query is logged and ends the request here. A token that matches no job is not a
  // failure: it gives an empty value, which becomes 404 below.
  auto job = TRY(mysql_queries::log_failure(LogLevel::Warn, "Job query error for token " + token->text,
                                            mysql_queries::get_inference_job_status(call.server.mysql, token)));
  if (!job) return fail(CommonWebError::NotFound);
  // Reading the status counts as a sign of interest in the job, so it must happen on each poll of
  // a job that requires it.
  if (job->is_keepalive_required) write_job_keepalives(call.server.redis, {job->job_token.text});
  return OmniApiGetJobStatusSuccessResponse{.state = for_programs(job_status_payload(*job, call.server.media_host))};
}

struct OmniApiBatchGetJobStatusQueryParams {
  std::vector<std::string> tokens;
};

struct OmniApiBatchGetJobStatusSuccessResponse {
  bool success = true;
  std::vector<OmniApiJobStatusPayload> job_states;
};

Result<OmniApiBatchGetJobStatusSuccessResponse, CommonWebError> batch_get_job_status(
    Call& call, Query<OmniApiBatchGetJobStatusQueryParams> query) {
  TRY(require_api_key_user(call));
  OmniApiBatchGetJobStatusSuccessResponse response;
  // poll_jobs leaves out what it can't find, so job_states may be shorter than tokens. Callers
  // must match the states by job_token and not by position.
  for (const auto& job : TRY(poll_jobs(call.server, query->tokens, LogLevel::Warn)))
    response.job_states.push_back(for_programs(job));
  return response;
}

}  // namespace

http::Response omni_api_get_job_status_handler(Call& call) { return answer(call, get_job_status); }
http::Response omni_api_batch_get_job_status_handler(Call& call) { return answer(call, batch_get_job_status); }
