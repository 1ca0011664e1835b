#pragma once
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// Sets some columns of one account: update_user(db, user, "can_access_studio = ?", true).
template <class... Values>
Result<void, DatabaseError> update_user(Transactor db, const UserToken& user, std::string_view assignments,
                                        const Values&... values) {
  TRY(db.execute(fmt::format("UPDATE users SET {}, version = version + 1 WHERE token = ? LIMIT 1", assignments),
                 values..., user));
  return {};
}

}  // namespace mysql_queries
