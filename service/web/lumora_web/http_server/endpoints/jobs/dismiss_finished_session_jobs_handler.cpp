/*
 * Dismisses all finished jobs of the signed-in user with one query, so a caller without a user
 * session is turned away before the database is asked, even one with a visitor cookie.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

static Result<SimpleGenericJsonSuccess, CommonWebError> dismiss_finished_session_jobs(Call& call) {
  auto user = TRY(require_user_session(call));
  auto dismissed = mysql_queries::dismiss_finished_jobs_for_user(call.server.mysql, user.user_token);
  if (!dismissed) {
    log_error("error with dismiss jobs query: {}", dismissed.error().display());
    return fail(dismissed.error());
  }
  return SimpleGenericJsonSuccess{};
}

http::Response dismiss_finished_session_jobs_handler(Call& call) { return answer(call, dismiss_finished_session_jobs); }
