#pragma once
// Finds the signed-in user behind a request's session cookie. The user comes from the cache, where a change to the
// account shows after the cache's time to live, or from the database. What the user may do is for the guards to say,
// but a banned user comes without the role and the permissions of staff. The rest of the task counts as the user's
// work.
#include <optional>
#include <variant>

#include "lib/caching/redis_caching/redis_ttl_cache.h"
#include "lib/session_cookies/http_user_session_manager.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"
#include "schema/public/user_session_feature_flags.h"

using mysql_queries::SessionUserRecord;

struct UserSessionExtended : SessionUserRecord {
  std::vector<mysql_queries::ActiveUserSubscription> subscription_plans;  // oldest first
  UserSessionFeatureFlags feature_flags;
};

struct SessionCheckerError {
  std::variant<HttpUserSessionPayloadError, DatabaseError, Error> reason;  // a bad cookie, the database, anything else

  SessionCheckerError(HttpUserSessionPayloadError error) : reason(error) {}
  SessionCheckerError(DatabaseError error) : reason(std::move(error)) {}
  SessionCheckerError(Error error) : reason(std::move(error)) {}
  std::string display() const;
  std::string debug() const;
};

class SessionChecker {
 public:
  SessionChecker(HttpUserSessionManager session_cookies, mysql::Pool mysql, std::optional<RedisTtlCache> maybe_cache)
      : session_cookies_(std::move(session_cookies)), mysql_(std::move(mysql)), maybe_cache_(std::move(maybe_cache)) {}

  // None for a request without a session, and for a session that has ended.
  Result<std::optional<SessionUserRecord>, SessionCheckerError> maybe_get_user_session(
      const http::Request& request) const;
  // The same with subscriptions and feature flags, and always as the database has it now.
  Result<std::optional<UserSessionExtended>, SessionCheckerError> maybe_get_user_session_extended(
      const http::Request& request) const;

  // Of a cookie that this server signed; the session may have ended.
  std::optional<std::string> forgiving_get_session_token(const http::Request& request) const;
  // After a change that the user is to see at once.
  void try_delete_session_cache(const http::Request& request) const;

 private:
  Result<std::optional<SessionUserRecord>, SessionCheckerError> look_up(const std::string& session_token) const;

  HttpUserSessionManager session_cookies_;
  mysql::Pool mysql_;
  std::optional<RedisTtlCache> maybe_cache_;
};
