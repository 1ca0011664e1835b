/*
 * Changes an API token's description or marks the token as deleted. Both updates match the user as
 * well as the token, so a user can't alter someone else's, and both record the given IP address.
 */
#include "schema/database/mysql_queries/queries/api_tokens/api_tokens.h"

namespace mysql_queries {

// An empty description is stored as NULL and so clears the old one. A user and token that match no
// row still give success.
Result<void> edit_api_token(Transactor db, const UserToken& user, std::string_view api_token,
                            const std::optional<std::string>& maybe_short_description, std::string_view ip_address) {
  auto updated = db.execute(R"(
      UPDATE api_tokens
      SET maybe_short_description = ?, ip_address_last_update = ?
      WHERE user_token = ? AND api_token = ?
      LIMIT 1)",
                            maybe_short_description, ip_address, user, api_token);
  if (!updated) return fail("error with query: " + debug(updated.error()));
  return {};
}

// The row stays in the table; list_available_api_tokens_for_user skips it once deleted_at is set.
Result<void> delete_api_token(Transactor db, const UserToken& user, std::string_view api_token,
                              std::string_view ip_address) {
  auto updated = db.execute(R"(
      UPDATE api_tokens
      SET deleted_at = CURRENT_TIMESTAMP, ip_address_last_update = ?
      WHERE user_token = ? AND api_token = ?
      LIMIT 1)",
                            ip_address, user, api_token);
  if (!updated) return fail("error with query: " + debug(updated.error()));
  return {};
}

}  // namespace mysql_queries
