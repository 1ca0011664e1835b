/*
 * Lists a user's undeleted API tokens, oldest first, up to the limit api_tokens_of_a_user.
 */
#include "schema/database/mysql_queries/queries/api_tokens/api_tokens.h"

namespace mysql_queries {

Result<std::vector<AvailableApiToken>> list_available_api_tokens_for_user(Transactor db, const UserToken& user) {
  auto tokens = TRY(db.fetch_all<AvailableApiToken>(R"(
      SELECT internal_token, api_token, maybe_short_description, created_at, updated_at
      FROM api_tokens
      WHERE user_token = ? AND deleted_at IS NULL
      ORDER BY created_at DESC, id DESC
      LIMIT ?)",
                                                    user, api_tokens_of_a_user));
  // The query sorts newest first so that the limit cuts off the oldest tokens; reversing then puts
  // the kept ones in order of creation.
  std::ranges::reverse(tokens);
  return tokens;
}

}  // namespace mysql_queries
