/*
 * Writes both names and clears username_is_not_customized in one UPDATE, so if the user name is
 * taken, the display name, the flag and the IP address stay as they were too.
 */
#include "schema/database/mysql_queries/queries/users/user/update/update_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<void, DatabaseError> update_username(Transactor db, const UserToken& user, std::string_view username,
                                            std::string_view display_name, std::string_view ip_address) {
  return update_user(db, user, R"(
        username = ?,
        display_name = ?,
        username_is_not_customized = FALSE,
        ip_address_last_update = ?)",
                     username, display_name, ip_address);
}

}  // namespace mysql_queries
