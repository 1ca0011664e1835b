#include "lib/deprecated/http_server_common/request.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

// The address identifies the creator only if the job was created without an account, because a client can claim any
// address.
static bool is_creator(const Call& call, const std::optional<SessionUserRecord>& caller,
                       const mysql_queries::UserDetails& creator) {
  if (creator.maybe_creator_user_token) return caller && caller->user_token == *creator.maybe_creator_user_token;
  return get_request_ip(call.request) == creator.creator_ip_address;
}

// The provider continues with the job, and a result that still arrives is stored.
static Result<SimpleGenericJsonSuccess, CommonWebError> terminate_inference_job(Call& call,
                                                                                PathToken<InferenceJobToken> token) {
  auto caller = TRY(find_user_session(call));
  auto job = TRY(mysql_queries::get_inference_job_status(call.server.mysql, token));
  if (!job) return fail(CommonWebError(CommonWebError::NotFound));
  if (!is_creator(call, caller, job->user_details)) return fail(CommonWebError(CommonWebError::NotAuthorized));
  TRY(mysql_queries::log_failure(
      LogLevel::Error, "error with terminate job query",
      mysql_queries::mark_generic_inference_job_cancelled_by_user(call.server.mysql, token)));
  return SimpleGenericJsonSuccess{};
}

http::Response terminate_inference_job_handler(Call& call) { return answer(call, terminate_inference_job); }
