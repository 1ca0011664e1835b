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

  // The new token stays whatever the clocks say.
  mysql::Parameters parameters{token.ip_address, token.user_token, token.api_token};
  auto newest = TRY(list_available_api_tokens_for_user(db, token.user_token));
  for (const auto& kept : newest) parameters.emplace_back(kept.api_token);
  TRY(db.execute(fmt::format(R"(
      UPDATE api_tokens
      SET deleted_at = CURRENT_TIMESTAMP, ip_address_last_update = ?
      WHERE user_token = ? AND deleted_at IS NULL AND api_token NOT IN (?, {}))",
                             mysql::placeholders(newest.size())),
                 parameters));
  return {};
}

}  // namespace mysql_queries
