#pragma once
// Guards check who calls an endpoint. Unless anyone may call it, its handler begins with one of them:
//
//   auto user = TRY(require_user_session(call));
//
// The response is 401 in each case: if the caller is anonymous, is banned or lacks a permission.
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"

// --- Users who are logged in on the web site

Result<SessionUserRecord, CommonWebError> require_user_session(const Call& call);
// Accepts banned users, too, who may still manage what they created.
Result<SessionUserRecord, CommonWebError> require_user_session_even_if_banned(const Call& call);
// Also returns the subscriptions and feature flags. Reads everything from the database, not from the cache.
Result<UserSessionExtended, CommonWebError> require_user_session_extended(const Call& call);
// Returns whether the user is staff: an admin, or anyone who may ban users.
bool is_moderator(const SessionUserRecord& user);
Result<SessionUserRecord, CommonWebError> require_moderator(const Call& call);
// Requires one permission of the user's role; being an admin is not enough. If it is missing, logs `refusal` followed
// by the user's token.
using mysql_queries::RolePermissions;
Result<SessionUserRecord, CommonWebError> require_permission(const Call& call, bool RolePermissions::* permission,
                                                             std::string_view refusal);
// Locks the user's row, and then checks again that the caller may ban users. Call this first in a transaction that bans
// a user or changes their role. Otherwise, dismissed staff could undo that with a request that was checked just before.
Result<void, CommonWebError> lock_user_as_staff(mysql::Transaction& transaction, const UserToken& user,
                                                const SessionUserRecord& caller);
// Returns nullopt for anonymous callers, and doesn't reject banned users. Use this in endpoints that anyone may call,
// but that return more to users who are logged in.
Result<std::optional<SessionUserRecord>, CommonWebError> find_user_session(const Call& call);
Result<std::optional<UserSessionExtended>, CommonWebError> find_user_session_extended(const Call& call);

// --- Users who store a credential, such as a password or an API key: see lock_user.h

// Locks the user's row, and then checks in the database that the request's session hasn't ended. Also rejects staff who
// act as the user, because their credentials would remain valid after they are banned. Call this first in the
// transaction that stores the credential.
Result<mysql_queries::LockedUser, CommonWebError> lock_own_session(const Call& call, mysql::Transaction& transaction,
                                                                   const UserToken& user);

// --- Programs, or users of the web site. If the request has an Authorization header, its session cookie is ignored.

enum class CallerCredentialKind : uint8_t { ApiKey, WebSession, McpSession };

struct AnySession : mysql_queries::ApiOrWebSessionUserRecord {
  CallerCredentialKind credential;
  std::optional<AnonymousVisitorTrackingToken> maybe_avt_token;  // web sessions only
};
Result<AnySession, CommonWebError> require_any_session_or_key(const Call& call);
// Like require_any_session_or_key(), but rejects MCP sessions.
Result<AnySession, CommonWebError> require_api_or_web_session(const Call& call);

// Returns the caller of an endpoint that anyone may call, or nullopt if they are anonymous. API keys and MCP sessions
// have all rights of their owner. If the Authorization header is invalid, it is ignored.
Result<std::optional<SessionUserRecord>, CommonWebError> find_viewer(const Call& call);
// Returns whether the user may see all users' private media files.
bool sees_private_files(const SessionUserRecord& user);

// Rejects callers that send an API key or an MCP session, even an invalid one. Call this for callers without a web
// session, in endpoints that accept nothing else but let anonymous callers store something. Otherwise, what a program
// stores there would belong to nobody. Other credentials are ignored, because they may be meant for a proxy.
Result<void, CommonWebError> reject_program(const Call& call);

struct ApiKeyUser {
  ApiKeyToken api_key_token;
  UserToken user_token;
};
Result<ApiKeyUser, CommonWebError> require_api_key_user(const Call& call);

// --- This system's own workers, which share a key with the server

Result<void, CommonWebError> require_internal_api_key(const Call& call);

// Returns the MCP session's token from the Authorization header, without checking that such a session exists.
std::optional<McpSessionPrivateToken> get_authorization_header_mcp_private_session_token(const http::Request& request);
