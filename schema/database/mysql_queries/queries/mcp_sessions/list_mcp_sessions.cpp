#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_sessions.h"

namespace mysql_queries {

static constexpr std::string_view select_rows = R"(
      SELECT
        token,
        maybe_mcp_client_name,
        maybe_mcp_client_version,
        maybe_mcp_client_vendor,
        ip_address_creation,
        ip_address_update,
        created_at,
        updated_at,
        expires_at,
        maybe_deleted_at
      FROM mcp_sessions
      WHERE user_token = ? )";

Result<std::optional<McpSessionRow>, DatabaseError> get_mcp_session_by_token(Transactor db, const UserToken& user,
                                                                             const McpSessionToken& token) {
  return db.fetch_optional<McpSessionRow>(fmt::format("{}AND token = ? LIMIT 1", select_rows), user, token);
}

Result<std::vector<McpSessionRow>, DatabaseError> list_mcp_sessions_for_user(Transactor db, const UserToken& user,
                                                                             uint32_t limit, uint32_t offset) {
  return db.fetch_all<McpSessionRow>(fmt::format("{}ORDER BY id DESC LIMIT ? OFFSET ?", select_rows), user, limit,
                                     offset);
}

}  // namespace mysql_queries
