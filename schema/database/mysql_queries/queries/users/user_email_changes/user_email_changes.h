#pragma once
// The history of e-mail addresses that users or staff have changed.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct NewUserEmailChange {
  UserToken user_token;
  std::string old_email;
  std::string new_email;
  std::string ip_address;
  std::optional<UserToken> maybe_changed_by_user_token;
};
Result<void, DatabaseError> insert_user_email_change(Transactor db, const NewUserEmailChange& change);

struct ModeratorUserEmailChangeUserSummary {
  UserToken user_token;
  std::string username;
  std::string display_name;
  std::string gravatar_hash;
};
struct UserEmailChangeRow {
  uint64_t id;
  ModeratorUserEmailChangeUserSummary user;
  std::optional<ModeratorUserEmailChangeUserSummary> maybe_changed_by_user;
  std::string old_email;
  std::string new_email;
  std::string ip_address;
  DateTime created_at;
};
// Lists the newest changes first. With a cursor, lists only changes whose id is smaller.
Result<std::vector<UserEmailChangeRow>, DatabaseError> list_user_email_changes_for_user(
    Transactor db, std::string_view user_token, std::optional<uint64_t> maybe_cursor, uint32_t page_size);

}  // namespace mysql_queries
