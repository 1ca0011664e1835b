/*
 * Turns a request's session cookie into a user record with the rights that apply to this request.
 * Both lookups decode the cookie, fetch the record, note the user in the task's values and then
 * strip staff rights where needed. The plain lookup may take the record from the cache, while the
 * extended one goes to the database and adds subscriptions and flags. The cache holds records as
 * the database returned them, so the stripping has to happen after each read. The remaining
 * methods drop cache entries once a session has changed or ended.
 */
#include "service/web/lumora_web/http_server/session/session_checker.h"

#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/log/log.h"
#include "lib/result/match.h"
#include "lib/runtime/runtime.h"

using mysql_queries::get_user_session_by_token;

std::string SessionCheckerError::display() const {
  return match(
      reason, [](const HttpUserSessionPayloadError& error) { return "session payload error: " + error.display(); },
      [](const DatabaseError& error) { return "MySQL error: " + error.display(); },
      [](const Error& error) { return "other error: " + error.display(); });
}

std::string SessionCheckerError::debug() const {
  // `::debug` needs its qualifier: inside this member function, a plain `debug` would find the
  // member, which takes no arguments.
  return match(
      reason, [](const HttpUserSessionPayloadError& error) { return "SessionPayload(" + error.debug() + ")"; },
      [](const DatabaseError& error) { return "Database(" + ::debug(error) + ")"; },
      [](const Error& error) { return "OtherError(" + error.debug() + ")"; });
}

// Many endpoints accept banned users, so that they can look around and manage what they created. There they have only
// the rights of ordinary users. The same is true for staff who act as a user, because they could otherwise use a
// colleague's rights under that colleague's name.
static void remove_staff_rights_if_banned_or_impersonated(SessionUserRecord& user) {
  if (!user.is_banned && !user.is_impersonated) return;
  // The slug has to go as well as the permissions, because a role of "admin" alone already makes
  // somebody a moderator.
  user.user_role_slug = "user";
  const mysql_queries::RolePermissions before = user.permissions;
  // Permissions that aren't named here fall back to their defaults instead of being carried over.
  // A new permission is therefore lost to banned users and impersonated sessions until it is added
  // to this list.
  user.permissions = {{.can_use_tts = before.can_use_tts,
                       .can_use_w2l = before.can_use_w2l,
                       .can_delete_own_tts_results = before.can_delete_own_tts_results,
                       .can_delete_own_w2l_results = before.can_delete_own_w2l_results,
                       .can_delete_own_account = before.can_delete_own_account,
                       .can_upload_tts_models = before.can_upload_tts_models,
                       .can_upload_w2l_templates = before.can_upload_w2l_templates,
                       .can_delete_own_tts_models = before.can_delete_own_tts_models,
                       .can_delete_own_w2l_templates = before.can_delete_own_w2l_templates}};
}

static void begin_work_for(const SessionUserRecord& user) { runtime::task_values().caller.user = user.user_token.text; }

// Returns false for the sessions that staff use. Otherwise, dismissed staff would keep their rights for another minute,
// long enough to lift their own ban. Older servers did cache such sessions, but without is_impersonated. The cache
// ignores values that lack a field.
static bool may_cache(const SessionUserRecord& user) { return user.user_role_slug == "user" && !user.is_impersonated; }

Result<std::optional<SessionUserRecord>, SessionCheckerError> SessionChecker::look_up(
    const std::string& session_token) const {
  if (!maybe_cache_) return TRY(get_user_session_by_token(mysql_, session_token));
  auto key = RedisCacheKeys::session_record_user(session_token);
  // The outer optional tells whether the cache had a usable value, the inner one whether that
  // value holds a user. A cached "null" therefore ends the lookup with no user.
  if (auto cached = maybe_cache_->get_from_cache<std::optional<SessionUserRecord>>(key)) return *std::move(cached);

  auto user = get_user_session_by_token(mysql_, session_token);
  if (!user) return fail(SessionCheckerError(Error(user.error())));
  // Unknown or ended sessions aren't stored, so each request with such a token asks the database
  // again. The outcome of the write isn't checked, since the user has been found either way.
  if (*user && may_cache(**user)) maybe_cache_->persist_to_cache(key, **user);
  return *std::move(user);
}

Result<std::optional<SessionUserRecord>, SessionCheckerError> SessionChecker::maybe_get_user_session(
    const http::Request& request) const {
  // An invalid cookie leaves here as an error, whereas a request without a session continues and
  // yields nullopt. Callers can tell the two apart.
  auto payload = TRY(session_cookies_.decode_session_payload_from_request(request));
  if (!payload) return std::nullopt;
  auto user = TRY(look_up(payload->session_token));
  if (!user) return std::nullopt;
  begin_work_for(*user);
  remove_staff_rights_if_banned_or_impersonated(*user);
  return user;
}

Result<std::optional<UserSessionExtended>, SessionCheckerError> SessionChecker::maybe_get_user_session_extended(
    const http::Request& request) const {
  auto payload = TRY(session_cookies_.decode_session_payload_from_request(request));
  if (!payload) return std::nullopt;
  auto user = TRY(get_user_session_by_token(mysql_, payload->session_token));
  if (!user) return std::nullopt;
  begin_work_for(*user);
  remove_staff_rights_if_banned_or_impersonated(*user);
  auto plans = mysql_queries::list_active_user_subscriptions(mysql_, user->user_token.text);
  // Fails the whole call rather than returning a user who seems to have no subscriptions.
  if (!plans) return fail(SessionCheckerError(Error(plans.error())));
  // The flags must be parsed before the next line, which moves the record they are read from.
  auto flags = UserSessionFeatureFlags::from_optional_str(user->maybe_feature_flags);
  return UserSessionExtended{*std::move(user), *std::move(plans), std::move(flags)};
}

std::optional<std::string> SessionChecker::forgiving_get_session_token(const http::Request& request) const {
  auto payload = session_cookies_.decode_session_payload_from_request(request);
  // Treats an invalid cookie like a missing one, so callers can't tell them apart.
  if (!payload || !*payload) return std::nullopt;
  return std::move((*payload)->session_token);
}

void SessionChecker::try_delete_session_cache(const http::Request& request) const {
  auto session_token = forgiving_get_session_token(request);
  if (!session_token || !maybe_cache_) return;
  log_info("Delete session cache for user.");
  maybe_cache_->delete_from_cache(RedisCacheKeys::session_record_user(*session_token));
  maybe_cache_->delete_from_cache(RedisCacheKeys::session_record_light(*session_token));
}

void SessionChecker::delete_ended_sessions(const std::vector<UserSessionToken>& sessions) const {
  if (!maybe_cache_) return;
  // Works from tokens instead of a request, so it can cover sessions other than the caller's. The
  // next lookup asks the database again, so a session that hasn't ended there would still be
  // accepted.
  for (const auto& session : sessions) maybe_cache_->delete_for_good(RedisCacheKeys::session_record_user(session.text));
}
