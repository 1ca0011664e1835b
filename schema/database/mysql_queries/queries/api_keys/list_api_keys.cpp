#include "schema/database/mysql_queries/queries/api_keys/api_keys.h"

namespace mysql_queries {

static constexpr std::string_view select_rows = R"(
      SELECT
        token,
        api_key_prefix,
        name,
        maybe_description,
        owner_user_token,
        ip_address_creation,
        ip_address_update,
        created_at,
        updated_at,
        maybe_deleted_at
      FROM api_keys
      WHERE owner_user_token = ? )";

Result<std::optional<ApiKeyRow>, DatabaseError> get_api_key_by_token(Transactor db, const UserToken& owner,
                                                                     const ApiKeyToken& token) {
  return db.fetch_optional<ApiKeyRow>(fmt::format("{}AND token = ? LIMIT 1", select_rows), owner, token);
}

Result<std::vector<ApiKeyRow>, DatabaseError> list_api_keys_for_user(Transactor db, const UserToken& owner,
                                                                     uint32_t limit, uint32_t offset) {
  return db.fetch_all<ApiKeyRow>(fmt::format("{}ORDER BY id DESC LIMIT ? OFFSET ?", select_rows), owner, limit, offset);
}

}  // namespace mysql_queries
