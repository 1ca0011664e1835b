#include "lib/log/log.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/job_status.h"
#include "service/web/lumora_web/http_server/web_utils/job_keepalives.h"
#include "service/web/lumora_web/state/server_state.h"

struct BatchGetInferenceJobStatusQueryParams {
  std::vector<std::string> tokens;
};

struct BatchGetInferenceJobStatusSuccessResponse {
  bool success = true;
  std::vector<JobStatusPayload> job_states;
};

static Result<BatchGetInferenceJobStatusSuccessResponse, CommonWebError> batch_get_inference_job_status(
    Call& call, Query<BatchGetInferenceJobStatusQueryParams> query) {
  std::vector<InferenceJobToken> tokens;
  for (const auto& given : query->tokens)
    if (auto token = trim(given); !token.empty() && token != "None") tokens.emplace_back(std::string(token));

  auto jobs = mysql_queries::batch_get_inference_job_status(call.server.mysql, tokens);
  if (!jobs) {
    log_error("Batch job query error: {}", jobs.error().display());
    return fail(jobs.error());
  }
  write_job_keepalives(call.server.redis, jobs_requiring_keepalive(*jobs));

  BatchGetInferenceJobStatusSuccessResponse response;
  for (const auto& job : *jobs) response.job_states.push_back(job_status_payload(job, call.server.media_host));
  return response;
}

http::Response batch_get_inference_job_status_handler(Call& call) {
  return answer(call, batch_get_inference_job_status);
}
