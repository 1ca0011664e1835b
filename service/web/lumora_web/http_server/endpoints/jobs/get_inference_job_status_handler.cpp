/*
 * Answers with the state of one job, put together from its database row and a progress text in
 * Redis. Some tokens are settled without a lookup; for the others the row is read first, because
 * the Redis keys are built from the token in it. A failure to read the progress text fails the
 * whole request. Asking for a job that requires a keepalive also renews it.
 */
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/job_status.h"
#include "service/web/lumora_web/http_server/web_utils/job_keepalives.h"
#include "service/web/lumora_web/http_server/web_utils/redis_texts.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct GetInferenceJobStatusSuccessResponse {
  bool success = true;
  JobStatusPayload state;
};

// Returns what the worker reports about its progress. "1" only means that the job is in progress, so it is omitted.
Result<std::optional<std::string>, CommonWebError> extra_status(const redis::Pool& redis,
                                                                const InferenceJobToken& job) {
  auto text =
      TRY(read_extra_status(redis, RedisKeys::generic_inference_extra_status_info(job.text), "Redis pool error"));
  return text == "1" ? std::nullopt : text;
}

Result<GetInferenceJobStatusSuccessResponse, CommonWebError> get_inference_job_status(
    Call& call, PathToken<InferenceJobToken> token) {
  // The trimmed text serves only these comparisons; the query below gets the token as it came.
  auto text = trim(token->text);
  if (text == "None" || text == "undefined") return fail(CommonWebError::NotFound);
  if (text == "synthetic_too_many_requests") return fail(CommonWebError::TooManyRequests);

  auto job = mysql_queries::get_inference_job_status(call.server.mysql, token);
  if (!job) {
    log_error("Job query error for token {}: {}", *token, job.error().display());
    return fail(job.error());
  }
  // A query that succeeds with an empty optional means that there is no such job.
  if (!*job) return fail(CommonWebError::NotFound);
  auto maybe_extra_status = TRY(extra_status(call.server.redis, (*job)->job_token));
  // Written only once the row is found, so unknown tokens leave no keys in Redis.
  if ((*job)->is_keepalive_required) write_job_keepalives(call.server.redis, {(*job)->job_token.text});

  GetInferenceJobStatusSuccessResponse response{.state = job_status_payload(**job, call.server.media_host)};
  response.state.status.maybe_extra_status_description = std::move(maybe_extra_status);
  return response;
}

}  // namespace

http::Response get_inference_job_status_handler(Call& call) { return answer(call, get_inference_job_status); }
