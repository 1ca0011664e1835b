// Sessions of MCP clients. Users create, list and end them. The client itself extends its session, and may end it.
#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_sessions.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/limit_and_offset.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure, mysql_queries::McpSessionRow;
using enum LogLevel;

namespace {

// --- For the user

struct CreateMcpSessionRequest {
  std::optional<std::string> maybe_mcp_client_name, maybe_mcp_client_version, maybe_mcp_client_vendor;
};

struct CreateMcpSessionSuccessResponse {
  bool success = true;
  McpSessionPrivateToken private_session_token;
  McpSessionRefreshToken private_refresh_token;
};

Result<std::optional<std::string>, InvalidInput> validated_client_field(std::string_view label,
                                                                        const std::optional<std::string>& text) {
  auto trimmed = trim_or_empty(text);
  if (trimmed) TRY(validate_length(label, *trimmed, 255));
  return trimmed;
}

Result<CreateMcpSessionSuccessResponse, CommonWebError> create_mcp_session(Call& call,
                                                                           CreateMcpSessionRequest request) {
  auto user = TRY(require_api_or_web_session(call));
  auto name = TRY(validated_client_field("client name", request.maybe_mcp_client_name));
  auto version = TRY(validated_client_field("client version", request.maybe_mcp_client_version));
  auto vendor = TRY(validated_client_field("client vendor", request.maybe_mcp_client_vendor));
  mysql_queries::NewMcpSession session{.token = McpSessionToken::generate(),
                                       .private_session_token = McpSessionPrivateToken::generate(),
                                       .private_refresh_token = McpSessionRefreshToken::generate(),
                                       .user_token = user.user_token,
                                       .maybe_api_key_token = user.maybe_api_key_token,
                                       .maybe_mcp_client_name = std::move(name),
                                       .maybe_mcp_client_version = std::move(version),
                                       .maybe_mcp_client_vendor = std::move(vendor),
                                       .ip_address = get_request_ip(call.request)};
  TRY(logged_transaction(call.server.mysql, [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    // If a key opens the session, the session ends with that key, even if the key is revoked at this moment.
    if (!user.maybe_api_key_token) TRY(lock_own_session(call, transaction, user.user_token));
    return log_failure(Warn, "insert_mcp_session failed", insert_mcp_session(transaction, session));
  }));
  return CreateMcpSessionSuccessResponse{.private_session_token = session.private_session_token,
                                         .private_refresh_token = session.private_refresh_token};
}

struct ListMcpSessionsSuccessResponse {
  bool success = true;
  std::vector<McpSessionRow> mcp_sessions;
};

Result<ListMcpSessionsSuccessResponse, CommonWebError> list_mcp_sessions(Call& call, Query<LimitAndOffset> part) {
  auto user = TRY(require_api_or_web_session(call));
  auto sessions =
      TRY(log_failure(Warn, "list_mcp_sessions_for_user failed",
                      mysql_queries::list_mcp_sessions_for_user(call.server.mysql, user.user_token, part->page_size(),
                                                                part->offset.value_or(0))));
  return ListMcpSessionsSuccessResponse{.mcp_sessions = std::move(sessions)};
}

Result<SimpleGenericJsonSuccess, CommonWebError> delete_mcp_session(Call& call, PathToken<McpSessionToken> token) {
  auto user = TRY(require_api_or_web_session(call));
  const auto& mysql = call.server.mysql;
  auto session = TRY(log_failure(Warn, "get_mcp_session_by_token failed",
                                 mysql_queries::get_mcp_session_by_token(mysql, user.user_token, token)));
  if (!session) return fail(CommonWebError(CommonWebError::NotFound));
  if (!session->maybe_deleted_at)
    TRY(log_failure(Warn, "delete_mcp_session failed", mysql_queries::delete_mcp_session(mysql, token)));
  return SimpleGenericJsonSuccess{};
}

// --- For the client, which authenticates with its session's secret

std::unexpected<CommonWebError> refuse(std::string_view why) {
  log_warn("{}", why);
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

struct RefreshMcpSessionRequest {
  std::string private_refresh_token;
};

struct RefreshMcpSessionSuccessResponse {
  bool success = true;
  McpSessionRefreshToken private_refresh_token;
};

Result<RefreshMcpSessionSuccessResponse, CommonWebError> refresh_mcp_session(Call& call,
                                                                             RefreshMcpSessionRequest request) {
  auto secret = get_authorization_header_mcp_private_session_token(call.request);
  if (!secret) return refuse("MCP session refresh without a usable MCP session credential");
  mysql_queries::McpSessionRefresh refresh{.presented_session_token = secret->text,
                                           .presented_refresh_token = request.private_refresh_token,
                                           .new_refresh_token = McpSessionRefreshToken::generate(),
                                           .ip_address = get_request_ip(call.request)};
  auto refreshed =
      TRY(log_failure(Warn, "refresh_mcp_session failed", refresh_mcp_session(call.server.mysql, refresh)));
  if (refreshed == 0) return refuse("No refreshable MCP session for presented credential");
  return RefreshMcpSessionSuccessResponse{.private_refresh_token = refresh.new_refresh_token};
}

Result<SimpleGenericJsonSuccess, CommonWebError> revoke_mcp_session(Call& call) {
  auto secret = get_authorization_header_mcp_private_session_token(call.request);
  if (!secret) return refuse("MCP session revoke without a usable MCP session credential");
  auto revoked = TRY(log_failure(Warn, "revoke_mcp_session failed",
                                 mysql_queries::revoke_mcp_session(call.server.mysql, secret->text)));
  if (revoked == 0) return refuse("No revocable MCP session for presented credential");
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response create_mcp_session_handler(Call& call) { return answer(call, create_mcp_session); }
http::Response list_mcp_sessions_handler(Call& call) { return answer(call, list_mcp_sessions); }
http::Response delete_mcp_session_handler(Call& call) { return answer(call, delete_mcp_session); }
http::Response refresh_mcp_session_handler(Call& call) { return answer(call, refresh_mcp_session); }
http::Response revoke_mcp_session_handler(Call& call) { return answer(call, revoke_mcp_session); }
