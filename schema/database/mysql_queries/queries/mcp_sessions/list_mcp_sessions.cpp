/*
 * Reads the sessions of a user. Both functions share a SELECT that is restricted to the user, so a
 * token of somebody else's session finds nothing.
 */
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_session_end.h"
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_sessions.h"
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

// Puts the computed end in place of the plain column, so a session also shows as ended if only its
// key was revoked.
static constexpr RecordSource::Field session_fields[] = {{"maybe_deleted_at", mcp_session_ended_at}};

// The user is the first placeholder, so values for `rest` must be bound after it.
static std::string select_rows(std::string_view rest) {
  return select_records<McpSessionRow>({.table = "mcp_sessions", .fields = session_fields}) +
         fmt::format("WHERE m.user_token = ? {}", rest);
}

Result<std::optional<McpSessionRow>, DatabaseError> get_mcp_session_by_token(Transactor db, const UserToken& user,
                                                                             const McpSessionToken& token) {
  return db.fetch_optional<McpSessionRow>(select_rows("AND token = ? LIMIT 1"), user, token);
}

Result<std::vector<McpSessionRow>, DatabaseError> list_mcp_sessions_for_user(Transactor db, const UserToken& user,
                                                                             uint32_t limit, uint32_t offset) {
  return db.fetch_all<McpSessionRow>(select_rows("ORDER BY id DESC LIMIT ? OFFSET ?"), user, limit, offset);
}

}  // namespace mysql_queries
