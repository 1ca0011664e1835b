#pragma once
// Sessions of MCP clients. If a session was opened with an API key, it ends when the key is revoked. Ended sessions
// keep their rows. The two secrets are stored as digests, which these functions compute: pass the texts that the client
// sent.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

constexpr int64_t mcp_session_days = 14;

struct NewMcpSession {
  McpSessionToken token;
  McpSessionPrivateToken private_session_token;
  McpSessionRefreshToken private_refresh_token;
  UserToken user_token;
  std::optional<ApiKeyToken> maybe_api_key_token;  // the key that opens the session
  std::optional<std::string> maybe_mcp_client_name;
  std::optional<std::string> maybe_mcp_client_version;
  std::optional<std::string> maybe_mcp_client_vendor;
  std::string ip_address;
};
Result<void, DatabaseError> insert_mcp_session(Transactor db, const NewMcpSession& session);

struct McpSessionRefresh {
  std::string presented_session_token;
  std::string presented_refresh_token;
  McpSessionRefreshToken new_refresh_token;
  std::string ip_address;
};
// Both functions return the number of changed rows, which is 0 if the session has ended or there is none with these
// tokens. An expired session can't be refreshed either.
Result<uint64_t, DatabaseError> refresh_mcp_session(Transactor db, const McpSessionRefresh& refresh);
Result<uint64_t, DatabaseError> revoke_mcp_session(Transactor db, std::string_view presented_session_token);

// A session as its user sees it.
struct McpSessionRow {
  McpSessionToken token;
  std::optional<std::string> maybe_mcp_client_name;
  std::optional<std::string> maybe_mcp_client_version;
  std::optional<std::string> maybe_mcp_client_vendor;
  std::string ip_address_creation;
  std::string ip_address_update;
  DateTime created_at;
  DateTime updated_at;
  DateTime expires_at;
  std::optional<DateTime> maybe_deleted_at;
};
// Both functions return ended sessions, too. The list begins with the newest session.
Result<std::optional<McpSessionRow>, DatabaseError> get_mcp_session_by_token(Transactor db, const UserToken& user,
                                                                             const McpSessionToken& token);
Result<std::vector<McpSessionRow>, DatabaseError> list_mcp_sessions_for_user(Transactor db, const UserToken& user,
                                                                             uint32_t limit, uint32_t offset);

Result<void, DatabaseError> delete_mcp_session(Transactor db, const McpSessionToken& token);

}  // namespace mysql_queries
