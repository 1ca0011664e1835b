/*
 * Renews a session in one UPDATE, which checks both presented tokens and replaces the refresh
 * token in the same step. Once a different token is stored, a second request with the old one no
 * longer matches. The result is 0 if no live session fits, otherwise 1.
 */
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_session_end.h"
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_sessions.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

Result<uint64_t, DatabaseError> refresh_mcp_session(Transactor db, const McpSessionRefresh& refresh) {
  return TRY(db.execute(fmt::format(R"(
      UPDATE mcp_sessions
      SET expires_at = NOW() + INTERVAL ? DAY, private_refresh_token = ?, ip_address_update = ?
      WHERE private_session_token = ?
        AND private_refresh_token = ?
        AND {} IS NULL
        AND expires_at > NOW()
      LIMIT 1)",
                                    mcp_session_ended_at),
                        mcp_session_days, stored_credential(refresh.new_refresh_token.text), refresh.ip_address,
                        stored_credential(refresh.presented_session_token),
                        stored_credential(refresh.presented_refresh_token)))
      .rows_affected;
}

}  // namespace mysql_queries
