#include "service/web/lumora_web/http_server/session/guards.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/runtime/client.h"
#include "lib/zentile_api_key/zentile_api_key.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::ApiOrWebSessionUserRecord;
using enum CallerCredentialKind;

static std::unexpected<CommonWebError> refuse(std::string_view why, std::string_view whom = "") {
  log_warn("{}{}", why, whom);
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

// --- Users who are logged in on the web site

template <class User>
static Result<std::optional<User>, CommonWebError> looked_up(Result<std::optional<User>, SessionCheckerError> session) {
  if (session) return *std::move(session);
  log_warn("Session checker error: {}", session.error().debug());
  return fail(CommonWebError::from_error(session.error()));
}

template <class User>
static Result<User, CommonWebError> require_session(Result<std::optional<User>, SessionCheckerError> session) {
  auto user = TRY(looked_up(std::move(session)));
  if (!user) return refuse("not logged in");
  return *std::move(user);
}

template <class User>
static Result<User, CommonWebError> require_active(Result<std::optional<User>, SessionCheckerError> session) {
  User user = TRY(require_session(std::move(session)));
  if (user.is_banned) return refuse("user is banned: ", quoted_text(user.user_token.text));
  return user;
}

Result<SessionUserRecord, CommonWebError> require_user_session(const Call& call) {
  return require_active(call.server.session_checker.maybe_get_user_session(call.request));
}

Result<SessionUserRecord, CommonWebError> require_user_session_even_if_banned(const Call& call) {
  return require_session(call.server.session_checker.maybe_get_user_session(call.request));
}

Result<UserSessionExtended, CommonWebError> require_user_session_extended(const Call& call) {
  return require_active(call.server.session_checker.maybe_get_user_session_extended(call.request));
}

bool is_moderator(const SessionUserRecord& user) {
  return user.permissions.can_ban_users || user.user_role_slug == "admin";
}

Result<SessionUserRecord, CommonWebError> require_moderator(const Call& call) {
  auto user = TRY(require_user_session(call));
  if (is_moderator(user)) return user;
  return refuse("user is not a moderator: ", quoted_text(user.user_token.text));
}

Result<SessionUserRecord, CommonWebError> require_permission(const Call& call, bool RolePermissions::* permission,
                                                             std::string_view refusal) {
  auto user = TRY(require_user_session(call));
  if (user.permissions.*permission) return user;
  return refuse(fmt::format("{}: ", refusal), user.user_token.text);
}

Result<void, CommonWebError> lock_user_as_staff(mysql::Transaction& transaction, const UserToken& user,
                                                const SessionUserRecord& caller) {
  TRY(mysql_queries::lock_user(transaction, user));
  auto staff = TRY(mysql_queries::get_session_user(transaction, caller.user_token));
  if (staff && !staff->is_banned && staff->permissions.can_ban_users) return {};
  return refuse("user has just been dismissed: ", caller.user_token.text);
}

Result<std::optional<SessionUserRecord>, CommonWebError> find_user_session(const Call& call) {
  return looked_up(call.server.session_checker.maybe_get_user_session(call.request));
}

Result<std::optional<UserSessionExtended>, CommonWebError> find_user_session_extended(const Call& call) {
  return looked_up(call.server.session_checker.maybe_get_user_session_extended(call.request));
}

// --- Users who store a credential

Result<mysql_queries::LockedUser, CommonWebError> lock_own_session(const Call& call, mysql::Transaction& transaction,
                                                                   const UserToken& user) {
  auto session = call.server.session_checker.forgiving_get_session_token(call.request).value_or("");
  auto locked = TRY(mysql_queries::lock_user(transaction, user));
  if (locked && TRY(mysql_queries::is_own_live_session(transaction, session, user))) return *std::move(locked);
  return refuse("session has just ended, or staff opened it in the user's name: ", user.text);
}

namespace {

// --- Programs, or users of the web site

struct CallerLookup {
  decltype(&mysql_queries::get_api_or_web_session_user_by_api_key) find_user;
  std::string_view failed, not_found;
};

// In the order of CallerCredentialKind.
constexpr CallerLookup caller_lookups[] = {
    {mysql_queries::get_api_or_web_session_user_by_api_key,
     "API key user lookup error: ", "No live API key user for presented key: "},
    {mysql_queries::get_api_or_web_session_user_by_session_token,
     "Web session user lookup error: ", "Valid cookie; invalid session: "},
    {mysql_queries::get_api_or_web_session_user_by_mcp_private_session_token,
     "MCP session user lookup error: ", "No live MCP session for presented credential"},
};

// Logs contain `shown` instead of the credential.
Result<ApiOrWebSessionUserRecord, CommonWebError> find_user(const Call& call, CallerCredentialKind kind,
                                                            std::string_view credential, std::string_view shown) {
  const auto& lookup = caller_lookups[static_cast<size_t>(kind)];
  auto user = lookup.find_user(call.server.mysql, credential);
  if (!user) {
    log_warn("{}{}", lookup.failed, debug(user.error()));
    return fail(user.error());
  }
  if (!*user) return refuse(lookup.not_found, shown);
  runtime::task_values().caller.user = (*user)->user_token.text;
  return **std::move(user);
}

Result<AnySession, CommonWebError> into_session_rejecting_banned(ApiOrWebSessionUserRecord user,
                                                                 CallerCredentialKind kind) {
  if (user.is_banned) return refuse("user is banned: ", quoted_text(user.user_token.text));
  return AnySession{std::move(user), kind, std::nullopt};
}

// Returns the credential in the Authorization header, which may follow the word "Key" or "Bearer".
std::optional<ZentileApiKey> presented_credential(const http::Request& request) {
  auto header = get_request_header_optional(request, "Authorization");
  return header ? ZentileApiKey::parse_from_authorization_header_value(*header) : std::nullopt;
}

bool is_mcp_session(const ZentileApiKey& credential) {
  return credential.to_string_be_careful().starts_with(McpSessionPrivateToken::prefix());
}

Result<ApiOrWebSessionUserRecord, CommonWebError> find_user_of_key(const Call& call, const ZentileApiKey& key) {
  return find_user(call, ApiKey, key.to_string_be_careful(), key.debug());
}

Result<AnySession, CommonWebError> authenticate_by_web_session(const Call& call) {
  auto payload = call.server.session_cookies.decode_session_payload_from_request(call.request);
  if (!payload) return fail(CommonWebError::from_error(payload.error()));
  if (!*payload) return refuse("not logged in");
  const auto& token = (*payload)->session_token;
  auto session = TRY(into_session_rejecting_banned(TRY(find_user(call, WebSession, token, token)), WebSession));
  session.maybe_avt_token = call.server.visitor_cookies.get_avt_token_from_request(call.request);
  return session;
}

}  // namespace

Result<AnySession, CommonWebError> require_any_session_or_key(const Call& call) {
  if (!call.request.header("Authorization")) return authenticate_by_web_session(call);
  auto credential = presented_credential(call.request);
  if (!credential) return refuse("Authorization header present but not a usable credential");
  if (!is_mcp_session(*credential))
    return into_session_rejecting_banned(TRY(find_user_of_key(call, *credential)), ApiKey);
  auto user = TRY(find_user(call, McpSession, credential->to_string_be_careful(), ""));
  return into_session_rejecting_banned(std::move(user), McpSession);
}

Result<AnySession, CommonWebError> require_api_or_web_session(const Call& call) {
  if (!call.request.header("Authorization")) return authenticate_by_web_session(call);
  auto key = presented_credential(call.request);
  if (!key) return refuse("Authorization header present but not a usable API key");
  return into_session_rejecting_banned(TRY(find_user_of_key(call, *key)), ApiKey);
}

Result<std::optional<SessionUserRecord>, CommonWebError> find_viewer(const Call& call) {
  if (call.request.header("Authorization")) {
    auto program = require_any_session_or_key(call);
    if (program) return TRY(mysql_queries::get_session_user(call.server.mysql, program->user_token));
    if (program.error().kind() != CommonWebError::NotAuthorized) return fail(program.error());
  }
  return TRY(call.server.session_checker.maybe_get_user_session(call.request));
}

bool sees_private_files(const SessionUserRecord& user) {
  return is_moderator(user) || user.permissions.can_delete_other_users_tts_results;
}

Result<void, CommonWebError> reject_program(const Call& call) {
  auto credential = presented_credential(call.request);
  if (!credential) return {};
  if (!is_mcp_session(*credential) && !credential->to_string_be_careful().starts_with(api_key_marker)) return {};
  return refuse("This endpoint accepts neither API keys nor MCP sessions.");
}

Result<ApiKeyUser, CommonWebError> require_api_key_user(const Call& call) {
  auto key = presented_credential(call.request);
  if (!key) return refuse("Missing or malformed Authorization header API key");
  auto owner = TRY(find_user_of_key(call, *key));
  if (owner.is_banned) return refuse("API key owner is banned: ", quoted_text(owner.user_token.text));
  ApiKeyUser user{*std::move(owner.maybe_api_key_token), std::move(owner.user_token)};
  log_info("API key user authenticated: api_key_token={} user_token={}", quoted_text(user.api_key_token.text),
           quoted_text(user.user_token.text));
  return user;
}

std::optional<McpSessionPrivateToken> get_authorization_header_mcp_private_session_token(const http::Request& request) {
  auto credential = presented_credential(request);
  if (!credential || !is_mcp_session(*credential)) return std::nullopt;
  return McpSessionPrivateToken(credential->to_string_be_careful());
}

// --- Workers

Result<void, CommonWebError> require_internal_api_key(const Call& call) {
  if (!get_request_header_optional(call.request, "Authorization"))
    return refuse("Internal endpoint request without an Authorization header.");
  auto key = presented_credential(call.request);
  // Internal keys contain no blanks.
  if (!key || key->to_string_be_careful().find_first_of(" \t") != std::string::npos)
    return refuse("Internal endpoint request with an unusable Authorization header.");
  if (!call.server.internal_api_keys.contains(InternalApiKey{key->to_string_be_careful()}))
    return refuse("Internal endpoint request with an unrecognized internal API key.");
  runtime::ignore_disconnect();  // a worker may disconnect without waiting for the response to its report
  return {};
}
