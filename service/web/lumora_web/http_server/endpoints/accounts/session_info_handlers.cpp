/*
 * Tells a web client who is signed in and hands it the signed session token that its request
 * carries. session_info looks up the session, turns the user record into the reply through
 * describe, and then adjusts cookies on the finished reply. Having no session is a normal,
 * successful answer with logged_in false, while a session that cannot be checked is an error.
 * session_token_info works from the session cookie alone and does not consult the session checker.
 */
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"
#include "service/web/lumora_web/http_server/session/ended_session.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// Steps of the sign-up that the user has yet to complete.
struct SessionOnboardingState {
  bool email_not_set, email_not_confirmed, password_not_set, username_not_customized;
};

struct SessionUserInfo {
  UserDetailsLight core_info;
  // The token, names and hash also go into core_info, so a change to one of them in describe must
  // be made in both places.
  UserToken user_token;
  std::string username, display_name, email_gravatar_hash;
  SessionOnboardingState onboarding;
  bool can_access_studio;
  std::vector<UserFeatureFlag> maybe_feature_flags;
  std::string murmela_plan = "free", lumora_stream_plan = "free";  // always "free", even for subscribers
  reflect::Flattened<mysql_queries::RolePermissions> permissions;
};

struct SessionInfoSuccessResponse {
  bool success = true, logged_in = false;
  std::optional<SessionUserInfo> user;
};

SessionUserInfo describe(const SessionUserRecord& user) {
  auto features = UserSessionFeatureFlags::from_optional_str(user.maybe_feature_flags);
  // Either kind of confirmation is enough: a user with email_confirmed false and
  // email_confirmed_by_google true gets email_not_confirmed = false.
  return {
      .core_info =
          UserDetailsLight::from_db_fields(user.user_token, user.username, user.display_name, user.email_gravatar_hash),
      .user_token = user.user_token,
      .username = user.username,
      .display_name = user.display_name,
      .email_gravatar_hash = user.email_gravatar_hash,
      .onboarding = {.email_not_set = user.email_is_synthetic,
                     .email_not_confirmed = !user.email_confirmed && !user.email_confirmed_by_google,
                     .password_not_set = user.is_without_password,
                     .username_not_customized = user.username_is_not_customized},
      .can_access_studio = features.has_flag(UserFeatureFlag::Studio),
      .maybe_feature_flags = {features.flags.begin(), features.flags.end()},
      .permissions = user.permissions,
  };
}

Result<JsonReply<SessionInfoSuccessResponse>, CommonWebError> session_info(Call& call) {
  auto user = call.server.session_checker.maybe_get_user_session(call.request);
  // An error here means that the check itself failed. A request without a session passes this test
  // with an empty optional inside the result.
  if (!user) {
    log_warn("Error checking session: {}", user.error().debug());
    // The error response has to exist before the next call, which takes it as an argument along
    // with the error.
    auto response = CommonWebError(user.error()).error_response();
    delete_unreadable_cookie(call, user.error(), response);
    return response;
  }
  SessionInfoSuccessResponse info;
  // A banned user gets the same body as a signed-out visitor, logged_in false and no user. Their
  // record still exists, so the cookie deletion below does not run for them.
  if (*user && !(*user)->is_banned) info = {.logged_in = true, .user = describe(**user)};
  JsonReply response(info);
  if (!*user) delete_cookie_of_ended_session(call, response);
  const auto& visitor_cookies = call.server.visitor_cookies;
  // Visitors get this cookie whether or not they are signed in. If making it fails, TRY returns
  // the error and the session info prepared above is not sent.
  if (!visitor_cookies.get_avt_token_from_request(call.request))
    response.headers.add("Set-Cookie", TRY(visitor_cookies.make_new_cookie(call.request)).to_set_cookie());
  return response;
}

struct SessionTokenInfoSuccessResponse {
  std::optional<std::string> maybe_signed_session;
};

Result<SessionTokenInfoSuccessResponse, CommonWebError> session_token_info(Call& call) {
  auto signed_session = call.server.session_cookies.check_and_return_session_token_decodes(call.request);
  if (signed_session) return SessionTokenInfoSuccessResponse{*std::move(signed_session)};
  log_warn("Session cookie decode error: {}", signed_session.error().debug());
  return fail(CommonWebError::from_error(signed_session.error()));
}

}  // namespace

http::Response session_info_handler(Call& call) { return answer(call, session_info); }
http::Response session_token_info_handler(Call& call) { return answer(call, session_token_info); }
