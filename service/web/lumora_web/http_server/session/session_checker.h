#pragma once
// Finds the logged-in user for a request's session cookie. The user comes from the cache, which may return old values
// until its entry expires, or from the database. Sessions of staff, and those that staff have opened in the accounts of
// users, are never cached. The guards (guards.h) decide what the user may do. If the user is banned, or if staff have
// opened the session, the role and permissions of staff are removed here. The rest of the task then counts towards the
// user's share of the server (runtime::Caller).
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
  // An invalid cookie, a database error, or any other error.
  std::variant<HttpUserSessionPayloadError, DatabaseError, Error> reason;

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

  // Returns nullopt if the request has no session, or if the session has ended.
  Result<std::optional<SessionUserRecord>, SessionCheckerError> maybe_get_user_session(
      const http::Request& request) const;
  // Also returns the subscriptions and feature flags, and never uses the cache.
  Result<std::optional<UserSessionExtended>, SessionCheckerError> maybe_get_user_session_extended(
      const http::Request& request) const;

  // Returns the session token if the cookie has a valid signature. The session itself may have ended.
  std::optional<std::string> forgiving_get_session_token(const http::Request& request) const;
  // Removes the request's session from the cache. Call this after a change that the user must see at once.
  void try_delete_session_cache(const http::Request& request) const;
  // Removes sessions from the cache that have ended in the database. Otherwise, they would stay valid for another
  // minute.
  void delete_ended_sessions(const std::vector<UserSessionToken>& sessions) const;

 private:
  Result<std::optional<SessionUserRecord>, SessionCheckerError> look_up(const std::string& session_token) const;

  HttpUserSessionManager session_cookies_;
  mysql::Pool mysql_;
  std::optional<RedisTtlCache> maybe_cache_;
};
