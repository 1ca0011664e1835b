#pragma once
// Every endpoint that logs a user in ends like this:
//
//   auto session = TRY(create_user_session(call.server.mysql, user, get_request_ip(call.request)));
//   return TRY(signed_in(call, session, user));
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/state/server_state.h"

struct SignedInResponse {
  bool success = true;
  std::string signed_session;
};

// Returns the session as a cookie for browsers, and as a text in the body for apps, which send it back in a header.
template <class Reply = SignedInResponse, class Text = std::string>
Result<JsonReply<Reply>, HttpUserSessionPayloadError> signed_in(const Call& call, const UserSessionToken& session,
                                                                const UserToken& user, Reply reply = {},
                                                                Text Reply::* signed_session = &Reply::signed_session) {
  auto cookie = TRY(call.server.session_cookies.create_cookie(session.text, user.text, call.request));
  reply.*signed_session = cookie.value;
  JsonReply response(reply);
  response.headers.add("Set-Cookie", cookie.to_set_cookie());
  return response;
}
