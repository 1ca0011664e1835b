#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user/very_address.h"

namespace mysql_queries {

template <class... Values>
static Result<std::optional<UserRecordForLogin>, DatabaseError> find(Transactor db, std::string_view condition,
                                                                     const Values&... values) {
  auto statement = fmt::format(R"(
      SELECT
        token,
        username,
        display_name,
        username_is_not_customized,
        email_address,
        password_hash,
        password_version,
        is_banned,
        maybe_feature_flags
      FROM users
      WHERE {}
      LIMIT 1)",
                               condition);
  return db.fetch_optional<UserRecordForLogin>(statement, values...);
}

Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login_by_email(
    Transactor db, std::string_view email_address) {
  return find(db, fmt::format("email_address = ? AND {}", has_very_address), email_address, email_address);
}

Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login(Transactor db,
                                                                               std::string_view username_or_email) {
  return find(db, username_or_email.contains('@') ? "email_address = ?" : "username = ?", to_lower(username_or_email));
}

}  // namespace mysql_queries
