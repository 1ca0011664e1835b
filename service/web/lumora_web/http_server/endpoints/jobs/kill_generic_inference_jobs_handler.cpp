/*
 * Cancels the jobs that match the given statuses, a target and an optional priority limit, for
 * callers who may ban users. The types of the request admit only statuses that can be killed and
 * known targets, so the handler itself checks just the caller's rights before it runs the query.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct KillableTarget : mysql_queries::KillJobsTarget {
  using variant::variant;
  // These names select the target in JSON, as in {"category":"video_generation"}.
  static constexpr auto tags = words("all_jobs", "category", "model_type");
};

struct KillInferenceJobsRequest {
  std::vector<mysql_queries::KillableStatus> job_statuses;
  KillableTarget target;
  // A limit of 0 spares jobs of priority 1; without a limit the priority does not matter.
  std::optional<uint8_t> maybe_priority_or_lower;
};

Result<SimpleGenericJsonSuccess, CommonWebError> kill_generic_inference_jobs(Call& call,
                                                                             KillInferenceJobsRequest request) {
  auto user = TRY(require_user_session(call));
  if (!user.permissions.can_ban_users) return fail(CommonWebError(CommonWebError::NotAuthorized));
  // The set drops repeated statuses.
  const std::set statuses(request.job_statuses.begin(), request.job_statuses.end());
  TRY(mysql_queries::log_failure(LogLevel::Error, "Query Error",
                                 mysql_queries::kill_generic_inference_jobs(call.server.mysql, statuses, request.target,
                                                                            request.maybe_priority_or_lower)));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response kill_generic_inference_jobs_handler(Call& call) { return answer(call, kill_generic_inference_jobs); }
