/*
 * Finds the account for a login by username or by email address, using one SELECT with different
 * conditions. The query doesn't filter on bans or deletion; is_banned is part of the record, so
 * the caller can act on it.
 */
#include "lib/input_checks/input_checks.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

// The condition becomes part of the SQL text, so it must be fixed text with one ? for each value.
// Input belongs in the values.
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
  return find(db, "email_address = ?", email_address);
}

Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login(Transactor db,
                                                                               std::string_view username_or_email) {
  // Input with an @ is looked up only as an email address, with no second try as a username.
  if (username_or_email.contains('@'))
    return lookup_user_for_login_by_email(db, clean_email_address(username_or_email));
  return find(db, "username = ?", to_lower(trim(username_or_email)));
}

}  // namespace mysql_queries
