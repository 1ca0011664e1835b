/*
 * Reads one page of the staff audit log, newest first, and looks up the names of the target and of
 * the staff member in the users table.
 */
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/staff_audit_logs/staff_audit_logs.h"

namespace mysql_queries {

Result<std::vector<StaffAuditLogListItem>, DatabaseError> list_staff_audit_logs(Transactor db,
                                                                                std::optional<uint64_t> maybe_cursor,
                                                                                int64_t page_size) {
  // The cursor is exclusive: with ids 1 to 3, a cursor of 3 and a page size of 1 return id 2.
  // Outer joins keep entries whose entity or staff member matches no user; their names are then
  // empty. The entity is matched by token alone, whatever its type.
  return db.fetch_all<StaffAuditLogListItem>(R"(
      SELECT
        sal.id,
        sal.token,
        sal.audit_action,
        sal.maybe_entity_type,
        sal.maybe_entity_token,
        target_user.username AS maybe_target_username,
        target_user.display_name AS maybe_target_display_name,
        sal.staff_user_token,
        staff_user.username AS staff_username,
        staff_user.display_name AS staff_display_name,
        sal.staff_ip_address,
        sal.created_at
      FROM staff_audit_logs sal
      LEFT JOIN users target_user ON target_user.token = sal.maybe_entity_token
      LEFT JOIN users staff_user ON staff_user.token = sal.staff_user_token
      WHERE sal.id < ?
      ORDER BY sal.id DESC
      LIMIT ?)",
                                             cursor_or_newest(maybe_cursor), page_size);
}

}  // namespace mysql_queries
