#include "lib/log/log.h"
#include "lib/webrig_helpers/response_serializers.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"
#include "service/web/lumora_web/http_server/endpoints/app_state/app_state.h"
#include "service/web/lumora_web/http_server/session/ended_session.h"

using mysql_queries::RolePermissions;

namespace {

struct AppStatePermissions {
  bool is_moderator = false;
  std::vector<UserFeatureFlag> feature_flags;
  RolePermissions legacy_permission_flags{};
};

struct AppStateSubscriptionProductKey {
  PaymentsNamespace namespace_;
  std::string product_slug;
};

struct AppStatePremiumInfo {
  bool has_premium, has_free_premium, has_paid_premium;
  std::vector<AppStateSubscriptionProductKey> active_subscriptions;
  std::optional<std::string> maybe_loyalty_program;
};

struct AppStateResponse {
  bool success = true;
  uint64_t refresh_interval_millis = 60'000;
  AppStateServerInfo server_info;
  std::optional<AppStateStatusAlertInfo> maybe_alert;
  AppStateUserLocale locale;
  bool is_logged_in = false, is_banned = false;
  std::optional<UserDetailsLight> maybe_user_info;
  AppStatePermissions permissions;
  std::optional<AppStatePremiumInfo> maybe_premium;
};

AppStatePermissions get_permissions(const UserSessionExtended& user) {
  constexpr std::string_view moderators[] = {"mod", "admin", "moderator", "administrator"};
  return {
      .is_moderator = std::ranges::count(moderators, user.user_role_slug) > 0,
      .feature_flags = {user.feature_flags.flags.begin(), user.feature_flags.flags.end()},
      .legacy_permission_flags = user.permissions,
  };
}

AppStatePremiumInfo get_premium_info(const UserSessionExtended& user) {
  bool is_loyal = user.maybe_loyalty_program_key.has_value(), has_paid = !user.subscription_plans.empty();
  AppStatePremiumInfo premium{
      .has_premium = is_loyal || has_paid,
      .has_free_premium = is_loyal,
      .has_paid_premium = has_paid,
      .maybe_loyalty_program = user.maybe_loyalty_program_key,
  };
  for (const auto& plan : user.subscription_plans)
    premium.active_subscriptions.push_back({plan.subscription_namespace, plan.subscription_product_slug});
  return premium;
}

// Adds a new visitor cookie unless the request has a valid one.
Result<JsonReply<AppStateResponse>, NamedError> maybe_respond_with_avt_cookie(const Call& call,
                                                                              const AppStateResponse& state) {
  JsonReply response(state);
  if (!state.is_logged_in) delete_cookie_of_ended_session(call, response);
  const auto& cookies = call.server.visitor_cookies;
  if (cookies.get_avt_token_from_request(call.request)) return response;
  auto cookie = cookies.make_new_cookie(call.request);
  if (!cookie) {
    log_warn("avt cookie creation error: {}", cookie.error().debug());
    return fail(NamedError{500, "ServerError"});
  }
  response.headers.add("Set-Cookie", cookie->to_set_cookie());
  return response;
}

Result<JsonReply<AppStateResponse>, NamedError> get_app_state(Call& call) {
  auto session = call.server.session_checker.maybe_get_user_session_extended(call.request);
  if (!session) {
    log_error("Session checker error: {}", session.error().debug());
    auto response = NamedError{500, "ServerError"}.error_response();
    delete_unreadable_cookie(call, session.error(), response);
    return response;
  }
  AppStateResponse state{
      .server_info = get_server_info(call.server),
      .maybe_alert = get_status_alert(call.server.feature_flags),
      .locale = get_user_locale(call.request),
  };
  if (const auto& user = *session) {
    state.is_logged_in = true;
    state.is_banned = user->is_banned;
    state.maybe_user_info = UserDetailsLight::from_db_fields(user->user_token, user->username, user->display_name,
                                                             user->email_gravatar_hash);
    state.permissions = get_permissions(*user);
    state.maybe_premium = get_premium_info(*user);
  }
  return maybe_respond_with_avt_cookie(call, state);
}

}  // namespace

http::Response get_app_state_handler(Call& call) { return answer(call, get_app_state); }
