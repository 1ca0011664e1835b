/*
 * Reports how far the upload of a TTS model has come, so that a client can poll it by job token.
 * The job row comes from MySQL and a short extra description from Redis, and the two are merged
 * into one response. The MySQL lookup has to come first, because the Redis key is built from the
 * row's token.
 */
#include "lib/caching/redis_caching/redis_keys.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/tts_jobs.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/web_utils/redis_texts.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// The model token is optional, so a client must be ready for a job that has none.
struct TtsUploadModelJobStatusForResponse {
  std::string job_token, status;
  std::optional<std::string> maybe_extra_status_description;
  uint8_t attempt_count;
  std::optional<std::string> maybe_model_token;
  DateTime created_at, updated_at;
};

struct GetTtsUploadModelStatusSuccessResponse {
  bool success = true;
  TtsUploadModelJobStatusForResponse state;
};

Result<GetTtsUploadModelStatusSuccessResponse, CommonWebError> get_tts_upload_model_job_status(
    Call& call, PathValue<std::string> token) {
  // A failed query is logged and ends the request here, so below this an empty job means that no
  // row has the token.
  auto job = TRY(mysql_queries::log_failure(LogLevel::Error, "tts template query error",
                                            mysql_queries::get_tts_model_upload_job_status(call.server.mysql, *token)));
  // Old clients don't expect a 404 here.
  if (!job) return fail(CommonWebError::server_error_with_message("uncaught server error"));
  // An error while reading Redis fails the whole request, even though the job was found.
  auto extra_status =
      TRY(read_extra_status(call.server.redis, RedisKeys::tts_download_extra_status_info(job->job_token)));
  return GetTtsUploadModelStatusSuccessResponse{.state = {.job_token = job->job_token,
                                                          .status = job->status,
                                                          .maybe_extra_status_description = std::move(extra_status),
                                                          .attempt_count = static_cast<uint8_t>(job->attempt_count),
                                                          .maybe_model_token = job->maybe_model_token,
                                                          .created_at = job->created_at,
                                                          .updated_at = job->updated_at}};
}

}  // namespace

http::Response get_tts_upload_model_job_status_handler(Call& call) {
  return answer(call, get_tts_upload_model_job_status);
}
