#pragma once
// API tokens of the older voice site. They don't give access to anything. Only the five newest of each user are kept.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

inline constexpr size_t api_tokens_of_a_user = 5;

struct AvailableApiToken {
  std::string internal_token;
  std::string api_token;
  std::optional<std::string> maybe_short_description;
  DateTime created_at;
  DateTime updated_at;
};
// Returns the five newest tokens that aren't deleted, oldest first.
Result<std::vector<AvailableApiToken>> list_available_api_tokens_for_user(Transactor db, const UserToken& user);

struct NewApiToken {
  ApiTokenInternal internal_token;
  ApiTokenExternal api_token;
  UserToken user_token;
  std::string uuid_idempotency_token;
  std::string ip_address;
};
// Creates the token, then deletes all but the user's five newest. If deleting fails, this returns the error, but the
// new token exists.
Result<void> create_api_token_for_user(Transactor db, const NewApiToken& token);

Result<void> edit_api_token(Transactor db, const UserToken& user, std::string_view api_token,
                            const std::optional<std::string>& maybe_short_description, std::string_view ip_address);
Result<void> delete_api_token(Transactor db, const UserToken& user, std::string_view api_token,
                              std::string_view ip_address);

}  // namespace mysql_queries
