#include "service/web/lumora_web/http_server/session/ended_session.h"

#include "lib/log/log.h"
#include "service/web/lumora_web/state/server_state.h"

static Result<bool, SessionCheckerError> has_ended_session(const Call& call) {
  auto payload = TRY(call.server.session_cookies.decode_session_payload_from_request(call.request));
  if (!payload) return false;
  auto user = TRY(mysql_queries::get_user_session_by_token(call.server.mysql, payload->session_token));
  return !user.has_value();
}

Result<void, CommonWebError> reject_ended_session(const Call& call) {
  if (!TRY(has_ended_session(call))) return {};
  log_warn("session has ended");
  // Otherwise, /v1/session could still show the user as signed in.
  call.server.session_checker.try_delete_session_cache(call.request);
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

void delete_session_cookie(const Call& call, http::Response& response) {
  auto cookie = call.server.session_cookies.delete_cookie(call.request);
  response.headers.add("Set-Cookie", cookie.to_set_cookie());
  if (cookie.domain.empty()) return;
  // The browser may also have a cookie from the time before a domain was set, which must be removed separately.
  cookie.domain.clear();
  response.headers.add("Set-Cookie", cookie.to_set_cookie());
}

void delete_cookie_of_ended_session(const Call& call, http::Response& response) {
  if (has_ended_session(call).value_or(false)) delete_session_cookie(call, response);
}

void delete_unreadable_cookie(const Call& call, const SessionCheckerError& error, http::Response& response) {
  if (std::holds_alternative<HttpUserSessionPayloadError>(error.reason)) delete_session_cookie(call, response);
}
