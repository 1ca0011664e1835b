/*
 * Lists the accounts that have a role other than 'user', with the name of that role.
 */
#include "schema/database/mysql_queries/queries/users/user_roles/user_roles.h"

namespace mysql_queries {

// The inner join leaves out accounts whose role has no row in user_roles. The query sets no order.
Result<std::vector<StaffRecordForList>, DatabaseError> list_staff(Transactor db) {
  return db.fetch_all<StaffRecordForList>(R"(
      SELECT
        users.token AS user_token,
        users.username,
        users.display_name,
        user_roles.slug AS user_role_slug,
        user_roles.name AS user_role_name
      FROM users
      JOIN user_roles ON users.user_role_slug = user_roles.slug
      WHERE user_roles.slug != 'user')");
}

}  // namespace mysql_queries
