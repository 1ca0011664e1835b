/*
 * Stores a new session, with digests in place of its two secrets.
 */
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_sessions.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

Result<void, DatabaseError> insert_mcp_session(Transactor db, const NewMcpSession& session) {
  // NOW() has the same value throughout a statement, so the session expires exactly 14 days after
  // its creation. Both address columns start with the same address. The caller must keep the plain
  // secrets, because they can't be recovered from the row.
  TRY(db.execute(R"(
      INSERT INTO mcp_sessions
      SET
        token = ?,
        private_session_token = ?,
        private_refresh_token = ?,
        user_token = ?,
        maybe_api_key_token = ?,
        maybe_mcp_client_name = ?,
        maybe_mcp_client_version = ?,
        maybe_mcp_client_vendor = ?,
        ip_address_creation = ?,
        ip_address_update = ?,
        created_at = NOW(),
        expires_at = NOW() + INTERVAL ? DAY)",
                 session.token, stored_credential(session.private_session_token.text),
                 stored_credential(session.private_refresh_token.text), session.user_token, session.maybe_api_key_token,
                 session.maybe_mcp_client_name, session.maybe_mcp_client_version, session.maybe_mcp_client_vendor,
                 session.ip_address, session.ip_address, mcp_session_days));
  return {};
}

}  // namespace mysql_queries
