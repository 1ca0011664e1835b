/*
 * Stores a new password hash with a single UPDATE through update_user(), which binds the values in
 * the order of their question marks. password_version grows by one in the same statement.
 */
#include "schema/database/mysql_queries/queries/users/user/update/update_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<void, DatabaseError> update_password(Transactor db, const UserToken& user, std::string_view password_hash,
                                            std::string_view ip_address) {
  return update_user(db, user, R"(
        password_hash = ?,
        ip_address_last_update = ?,
        is_without_password = FALSE,
        password_version = password_version + 1)",
                     password_hash, ip_address);
}

}  // namespace mysql_queries
