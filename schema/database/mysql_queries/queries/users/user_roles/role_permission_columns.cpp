/*
 * Builds the list of permission columns from the fields of RolePermissions, so that queries and
 * struct can't drift apart.
 */
#include "schema/database/mysql_queries/queries/users/user_roles/user_roles.h"

namespace mysql_queries {

// The list is built on the first call, and the returned reference stays valid until the program
// ends.
const std::string& role_permission_columns() {
  static const std::string columns = [] {
    std::string list;
    // Each field name must also be the name of a column in user_roles. The list starts with
    // "COALESCE(user_roles.can_use_tts, FALSE) AS can_use_tts", and a comma comes before each
    // later entry.
    for (const reflect::Field& permission : reflect::type_of<RolePermissions>().fields)
      list += fmt::format("{1}COALESCE(user_roles.{0}, FALSE) AS {0}", permission.name, list.empty() ? "" : ", ");
    return list;
  }();
  return columns;
}

}  // namespace mysql_queries
