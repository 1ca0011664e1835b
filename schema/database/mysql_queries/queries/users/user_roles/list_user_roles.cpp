/*
 * Reads all roles with their permissions and logs a failure of the query as a warning.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_roles/user_roles.h"

namespace mysql_queries {

Result<std::vector<UserRoleForList>, DatabaseError> list_user_roles(Transactor db) {
  log_info("listing user roles");
  // The permission columns are qualified with user_roles, so the table must appear here under that
  // name, without an alias.
  return log_failure(LogLevel::Warn, "user role query error",
                     db.fetch_all<UserRoleForList>(fmt::format(
                         "SELECT slug, name, {}, created_at, updated_at FROM user_roles", role_permission_columns())));
}

}  // namespace mysql_queries
