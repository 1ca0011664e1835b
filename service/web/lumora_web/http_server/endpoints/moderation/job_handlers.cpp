#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"
#include "schema/database/mysql_queries/queries/tts/tts_jobs.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct ListUserJobsResponse {
  bool success = true;
  std::vector<mysql_queries::UserJobForModerationResult> jobs;
};

Result<ListUserJobsResponse, CommonWebError> list_user_jobs(Call& call, PathToken<UserToken> user) {
  TRY(require_moderator(call));
  auto jobs = TRY(log_failure(LogLevel::Warn, "list_user_jobs error",
                              mysql_queries::list_user_jobs_for_moderation(call.server.mysql, user)));
  return ListUserJobsResponse{.jobs = std::move(jobs)};
}

struct GetJobByTokenSuccessResponse {
  bool success = true;
  mysql_queries::JobForModeration job;
};

Result<GetJobByTokenSuccessResponse, CommonWebError> moderation_get_job_by_token(Call& call,
                                                                                 PathToken<InferenceJobToken> token) {
  TRY(require_moderator(call));
  auto job = TRY(log_failure(LogLevel::Warn, "Error fetching job by token " + token->text,
                             mysql_queries::get_job_by_token_for_moderation(call.server.mysql, token)));
  if (!job) return fail(CommonWebError::NotFound);
  return GetJobByTokenSuccessResponse{.job = *std::move(job)};
}

// ---- The queue of speech_synth_job ----

struct GetTtsInferenceQueueCountResponse {
  bool success = true;
  reflect::Flattened<mysql_queries::PendingCountResult> counts;
};

Result<GetTtsInferenceQueueCountResponse, CommonWebError> get_tts_inference_queue_count(Call& call) {
  TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to see the speech queue"));
  auto counts = TRY(log_failure(LogLevel::Warn, "get tts pending count error",
                                mysql_queries::get_pending_speech_synth_job_detailed_stats(call.server.mysql)));
  return GetTtsInferenceQueueCountResponse{.counts = counts};
}

struct KillSpeechSynthJobsRequest {
  mysql_queries::KillAction kill_action;
};

Result<SimpleGenericJsonSuccess, CommonWebError> kill_speech_synth_jobs(Call& call,
                                                                        KillSpeechSynthJobsRequest request) {
  TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to kill speech jobs"));
  TRY(log_failure(LogLevel::Error, "Error with query",
                  mysql_queries::kill_speech_synth_jobs(call.server.mysql, request.kill_action)));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response list_user_jobs_handler(Call& call) { return answer(call, list_user_jobs); }
http::Response moderation_get_job_by_token_handler(Call& call) { return answer(call, moderation_get_job_by_token); }
http::Response get_tts_inference_queue_count_handler(Call& call) { return answer(call, get_tts_inference_queue_count); }
http::Response kill_speech_synth_jobs_handler(Call& call) { return answer(call, kill_speech_synth_jobs); }
