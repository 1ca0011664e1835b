#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/queries/api_tokens/api_tokens.h"

namespace mysql_queries {

static Result<void, DatabaseError> insert_token(Transactor db, const NewApiToken& token) {
  TRY(db.execute(R"(
      INSERT INTO api_tokens
      SET
        internal_token = ?,
        api_token = ?,
        user_token = ?,
        uuid_idempotency_token = ?,
        ip_address_creation = ?,
        ip_address_last_update = ?)",
                 token.internal_token, token.api_token, token.user_token, token.uuid_idempotency_token,
                 token.ip_address, token.ip_address));
  return {};
}

Result<void> create_api_token_for_user(Transactor db, const NewApiToken& token) {
  if (auto inserted = insert_token(db, token); !inserted)
    return fail("Error creating API token: " + debug(inserted.error()));

  // Deletes only tokens that this query has read, so that one created in the meantime is kept. The new token is kept,
  // too, even if the clock was set back and others look newer.
  auto surplus = TRY(db.fetch_all<std::string>(
      "SELECT api_token FROM api_tokens WHERE user_token = ? AND deleted_at IS NULL ORDER BY created_at DESC, id DESC",
      token.user_token));
  surplus.erase(surplus.begin(), surplus.begin() + std::min(surplus.size(), api_tokens_of_a_user));
  std::erase(surplus, token.api_token.text);
  TRY(execute_in(db, R"(
      UPDATE api_tokens
      SET deleted_at = CURRENT_TIMESTAMP, ip_address_last_update = ?
      WHERE deleted_at IS NULL AND api_token IN ({}))",
                 {token.ip_address}, surplus));
  return {};
}

}  // namespace mysql_queries
