/*
 * Lists the jobs of the caller, who is known by a user session or else by a visitor cookie. The
 * query applies the filters for states, then keepalives are renewed for the jobs that require
 * them, and at last the finished gallery jobs are cut to three while the payloads are built.
 */
#include "lib/runtime/runtime.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/job_status.h"
#include "service/web/lumora_web/http_server/web_utils/comma_list.h"
#include "service/web/lumora_web/http_server/web_utils/job_keepalives.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct ListSessionJobsQueryParams {
  std::optional<std::string> include_states, exclude_states;
};

struct ListSessionJobsSuccessResponse {
  bool success = true;
  std::vector<JobStatusPayload> jobs;
};

Result<std::vector<mysql_queries::GenericInferenceJobStatus>, CommonWebError> jobs_of_caller(
    const Call& call, const mysql_queries::SessionJobsFilter& filter) {
  const ServerState& server = call.server;
  // The session comes first and the visitor's jobs are not added to the user's. If checking the
  // session fails, the visitor cookie is not tried.
  if (auto user = TRY(server.session_checker.maybe_get_user_session(call.request)))
    return TRY(mysql_queries::list_session_jobs(server.mysql, user->user_token, filter));
  if (auto visitor = server.visitor_cookies.get_avt_token_from_request(call.request))
    return TRY(mysql_queries::list_session_jobs(server.mysql, *visitor, filter));
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

// Returns true for finished jobs that the gallery shows, too. The session's list contains only three of them, but all
// speech jobs.
bool is_finished_and_in_gallery(const mysql_queries::GenericInferenceJobStatus& job) {
  switch (job.request_details.inference_category) {
    using enum InferenceCategory;
    case TextToSpeech:
    case VoiceConversion:
    case SeedVc:
    case F5Tts: return false;
    default: return job.status == JobStatusPlus::CompleteSuccess;
  }
}

Result<ListSessionJobsSuccessResponse, CommonWebError> list_session_jobs(Call& call,
                                                                         QueryOr422<ListSessionJobsQueryParams> query) {
  auto jobs = TRY(jobs_of_caller(call, {words_in_comma_list<JobStatusPlus>(query->include_states),
                                        words_in_comma_list<JobStatusPlus>(query->exclude_states)}));
  // Gets all jobs found, before the list is shortened.
  write_job_keepalives(call.server.redis, jobs_requiring_keepalive(jobs));

  // The lambda refers to local variables, which works because its result is back before this
  // function returns.
  return runtime::offload([&] {  // offloaded because it parses their arguments
    ListSessionJobsSuccessResponse response;
    int finished = 0;
    // The counter moves only for finished gallery jobs, as || skips it for the others. Of done_4
    // to done_1, the last gets number 4 and is left out.
    for (const auto& job : jobs)
      if (!is_finished_and_in_gallery(job) || ++finished <= 3)
        response.jobs.push_back(session_job_status_payload(job, call.server.media_host));
    return response;
  });
}

}  // namespace

http::Response list_session_jobs_handler(Call& call) { return answer(call, list_session_jobs); }
