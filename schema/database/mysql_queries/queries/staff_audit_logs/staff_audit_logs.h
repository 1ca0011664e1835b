#pragma once
// A log of what staff did.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/logs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct StaffAuditLog {
  StaffAuditAction audit_action;
  std::optional<StaffAuditEntityType> maybe_entity_type;
  std::optional<std::string> maybe_entity_token;
  UserToken staff_user_token;
  std::string staff_ip_address;
};
Result<StaffAuditLogToken, DatabaseError> insert_staff_audit_log(Transactor db, const StaffAuditLog& entry);

struct StaffAuditLogResponse {
  StaffAuditLogToken token;
  std::string audit_action;
  std::optional<std::string> maybe_entity_type;
  std::optional<std::string> maybe_entity_token;
  std::optional<std::string> maybe_target_username;  // if the entity is a user
  std::optional<std::string> maybe_target_display_name;
  std::optional<UserToken> staff_user_token;
  std::optional<std::string> staff_username;
  std::optional<std::string> staff_display_name;
  std::string staff_ip_address;
  DateTime created_at;
};
struct StaffAuditLogListItem {
  uint64_t id;
  StaffAuditLogResponse details;
};
// Returns the newest entries first. For the next page, pass the id of the last entry as the cursor.
Result<std::vector<StaffAuditLogListItem>, DatabaseError> list_staff_audit_logs(Transactor db,
                                                                                std::optional<uint64_t> maybe_cursor,
                                                                                int64_t page_size);

}  // namespace mysql_queries
