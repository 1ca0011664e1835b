/*
 * Ends sessions by setting their deletion time, found either by the secret that the client sent or
 * by the session's token.
 */
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_session_end.h"
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_sessions.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

Result<uint64_t, DatabaseError> revoke_mcp_session(Transactor db, std::string_view presented_session_token) {
  // The condition also covers the API key, so a session that ended with its key gives 0.
  return TRY(db.execute(fmt::format(R"(
      UPDATE mcp_sessions
      SET maybe_deleted_at = NOW()
      WHERE private_session_token = ? AND {} IS NULL
      LIMIT 1)",
                                    mcp_session_ended_at),
                        stored_credential(presented_session_token)))
      .rows_affected;
}

Result<void, DatabaseError> delete_mcp_session(Transactor db, const McpSessionToken& token) {
  // An earlier deletion time is kept. It is not an error if nothing matches.
  TRY(db.execute(R"(
      UPDATE mcp_sessions
      SET maybe_deleted_at = NOW()
      WHERE token = ? AND maybe_deleted_at IS NULL
      LIMIT 1)",
                 token));
  return {};
}

}  // namespace mysql_queries
