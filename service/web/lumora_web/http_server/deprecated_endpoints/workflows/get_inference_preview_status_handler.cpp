// Returns the progress of a style transfer, with the frames that its worker has finished. Anyone who knows the job's
// token may call this.
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/job_status.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct PreviewStatusPayload {
  InferenceJobToken job_token;
  // Nothing fills this in, so clients get an empty object.
  json::Raw request = {"{}"};
  JobStatusDetails status;
  // Null as long as Redis holds no progress for the job.
  std::optional<InferenceProgressDetailsResponse> maybe_result;
  DateTime created_at, updated_at;
};

struct GetInferencePreviewStatusSuccessResponse {
  bool success = true;
  PreviewStatusPayload state;
};

// Distinguishes three cases: an error if Redis fails or the stored text isn't valid, null if
// nothing is stored, and otherwise the progress.
Result<std::optional<InferenceProgressDetailsResponse>> read_progress(const redis::Pool& redis,
                                                                      const InferenceJobToken& job) {
  auto text = TRY(redis.command("GET", StyleTransferProgressKey::new_for_job_id(job.text).text)).text();
  if (!text) return std::nullopt;
  return TRY(json::read<InferenceProgressDetailsResponse>(*text));
}

// Looks up the job in MySQL first and reads Redis only if it exists, so an unknown token gets 404
// and never an empty progress.
Result<GetInferencePreviewStatusSuccessResponse, SimpleWebError> get_inference_preview_status(
    Call& call, PathToken<InferenceJobToken> token) {
  const ServerState& server = call.server;
  // A token with the text "None", with or without spaces around it, gets 404 without a query.
  if (trim(token->text) == "None") return fail(CommonWebError::NotFound);
  auto job = TRY(mysql_queries::log_failure(LogLevel::Error, "tts job query error",
                                            mysql_queries::get_inference_job_status(server.mysql, token)));
  if (!job) return fail(CommonWebError::NotFound);
  auto progress = read_progress(server.redis, job->job_token);
  // True only for an error. Missing progress is a successful result that contains null, and it
  // passes. Progress that can't be parsed also ends here, although the log calls it a redis error.
  if (!progress) {
    log_error("redis error: {}", progress.error().debug());
    return fail(progress.error());
  }
  // Takes only the status from job_status_payload, and drops the rest of that payload.
  return GetInferencePreviewStatusSuccessResponse{
      .state = {.job_token = job->job_token,
                .status = job_status_payload(*job, server.media_host).status,
                .maybe_result = *std::move(progress),
                .created_at = job->created_at,
                .updated_at = job->updated_at}};
}

}  // namespace

http::Response get_inference_preview_status_handler(Call& call) { return answer(call, get_inference_preview_status); }
