/*
 * Adds one entry to the staff audit log under a newly generated token and returns that token.
 * Absent entity fields are stored as NULL.
 */
#include "schema/database/mysql_queries/queries/staff_audit_logs/staff_audit_logs.h"

namespace mysql_queries {

Result<StaffAuditLogToken, DatabaseError> insert_staff_audit_log(Transactor db, const StaffAuditLog& entry) {
  // Generated before the insert, so it can be returned without reading the row back.
  auto token = StaffAuditLogToken::generate();
  TRY(db.execute(R"(
      INSERT INTO staff_audit_logs
      SET
        token = ?,
        audit_action = ?,
        maybe_entity_type = ?,
        maybe_entity_token = ?,
        staff_user_token = ?,
        staff_ip_address = ?)",
                 token, entry.audit_action, entry.maybe_entity_type, entry.maybe_entity_token, entry.staff_user_token,
                 entry.staff_ip_address));
  return token;
}

}  // namespace mysql_queries
