/*
 * Signs a visitor out. The session's row is deleted from MySQL, the session checker drops its
 * copy, and the reply deletes the browser's cookie. A request without a session gets the usual
 * success reply, so signing out twice does no harm.
 */
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/session/ended_session.h"
#include "service/web/lumora_web/state/server_state.h"

static Result<void, CommonWebError> end_session(const Call& call, const std::string& session_token) {
  auto ended = mysql_queries::delete_user_session(call.server.mysql, session_token);
  // Must come after the deletion. Otherwise a request in between could put the session back into the cache.
  call.server.session_checker.delete_ended_sessions({UserSessionToken(session_token)});
  if (ended) return {};
  log_warn("Session could not be ended: {}", debug(ended.error()));
  return fail(CommonWebError(ended.error()));
}

static Result<JsonReply<SimpleGenericJsonSuccess>, CommonWebError> logout(Call& call) {
  auto session = call.server.session_cookies.decode_session_payload_from_request(call.request);
  if (!session) {
    log_warn("Session cookie decode error: {}", session.error().debug());
    return fail(CommonWebError::from_error(session.error()));
  }
  JsonReply response(SimpleGenericJsonSuccess{});
  if (*session)
    if (auto ended = end_session(call, (*session)->session_token); !ended) response = ended.error().error_response();
  // Must come after the assignment above, which replaces the whole reply. This way the cookie is
  // also deleted if the session couldn't be ended.
  delete_session_cookie(call, response);
  return response;
}
http::Response logout_handler(Call& call) { return answer(call, logout); }
