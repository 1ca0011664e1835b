#pragma once
// The first line of a handler that not everybody may call:
//
//   auto user = TRY(require_user_session(call));
//
// Unknown callers and banned users get 401, whatever they lack.
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"

// --- Signed in on the web site

Result<SessionUserRecord, CommonWebError> require_user_session(const Call& call);
// Lets banned users in, who may still put what they made in order.
Result<SessionUserRecord, CommonWebError> require_user_session_even_if_banned(const Call& call);
// With subscriptions and feature flags, as the database has them now.
Result<UserSessionExtended, CommonWebError> require_user_session_extended(const Call& call);
// Staff: whoever may ban users, and admins.
bool is_moderator(const SessionUserRecord& user);
Result<SessionUserRecord, CommonWebError> require_moderator(const Call& call);
// Staff whose role allows one thing; being an admin is not enough. The refusal is logged before the user's token.
using mysql_queries::RolePermissions;
Result<SessionUserRecord, CommonWebError> require_permission(const Call& call, bool RolePermissions::*permission,
                                                             std::string_view refusal);
// For what anybody may call, though the signed-in see more.
Result<std::optional<SessionUserRecord>, CommonWebError> find_user_session(const Call& call);
Result<std::optional<UserSessionExtended>, CommonWebError> find_user_session_extended(const Call& call);

// --- Programs, or the web site. An Authorization header decides alone: the session cookie only counts without one.

enum class CallerCredentialKind : uint8_t { ApiKey, WebSession, McpSession };

struct AnySession : mysql_queries::ApiOrWebSessionUserRecord {
  CallerCredentialKind credential;
  std::optional<AnonymousVisitorTrackingToken> maybe_avt_token;  // of web sessions only
};
Result<AnySession, CommonWebError> require_any_session_or_key(const Call& call);
// Takes no MCP sessions.
Result<AnySession, CommonWebError> require_api_or_web_session(const Call& call);

struct ApiKeyUser {
  ApiKeyToken api_key_token;
  UserToken user_token;
};
Result<ApiKeyUser, CommonWebError> require_api_key_user(const Call& call);

// --- This system's own workers, which share a key with the server

Result<void, CommonWebError> require_internal_api_key(const Call& call);

// As the Authorization header has it; nothing looks it up.
std::optional<McpSessionPrivateToken> get_authorization_header_mcp_private_session_token(const http::Request& request);
