/*
 * Writes one audit log row under a newly generated token and returns that token. Given a
 * transaction, the row is committed or rolled back with the other work in it.
 */
#include "schema/database/mysql_queries/queries/audit_logs/audit_logs.h"

namespace mysql_queries {

Result<AuditLogToken> insert_audit_log(Transactor db, const AuditLog& entry) {
  auto token = AuditLogToken::generate();
  // Values are bound by position, so they must follow the order of the SET list.
  auto inserted =
      db.execute(R"(
      INSERT INTO audit_logs
      SET
        token = ?,
        entity_type = ?,
        entity_token = ?,
        entity_action = ?,
        maybe_actor_user_token = ?,
        maybe_actor_anonymous_visitor_token = ?,
        is_actor_moderator = ?,
        actor_ip_address = ?)",
                 token, entry.entity_type, entry.entity_token, entry.entity_action, entry.maybe_actor_user_token,
                 entry.maybe_actor_anonymous_visitor_token, entry.is_actor_moderator, entry.actor_ip_address);
  if (!inserted) return fail("Mysql error: " + debug(inserted.error()));
  return token;
}

}  // namespace mysql_queries
