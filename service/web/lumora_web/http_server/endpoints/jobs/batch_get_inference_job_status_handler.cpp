/*
 * Looks up the states of several jobs in one request by handing the query's tokens to poll_jobs
 * and wrapping the list it returns; an error from there ends the request.
 */
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/endpoints/jobs/poll_jobs.h"

namespace {

struct BatchGetInferenceJobStatusQueryParams {
  // Filled from a repeated parameter, as in ?tokens=a&tokens=b.
  std::vector<std::string> tokens;
};

struct BatchGetInferenceJobStatusSuccessResponse {
  bool success = true;
  std::vector<JobStatusPayload> job_states;
};

Result<BatchGetInferenceJobStatusSuccessResponse, CommonWebError> batch_get_inference_job_status(
    Call& call, Query<BatchGetInferenceJobStatusQueryParams> query) {
  auto jobs = TRY(poll_jobs(call.server, query->tokens, LogLevel::Error));
  return BatchGetInferenceJobStatusSuccessResponse{.job_states = std::move(jobs)};
}

}  // namespace

http::Response batch_get_inference_job_status_handler(Call& call) {
  return answer(call, batch_get_inference_job_status);
}
