/*
 * Reads one or many of an owner's keys through a shared SELECT that is always limited to that
 * owner.
 */
#include "schema/database/mysql_queries/queries/api_keys/api_keys.h"
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

// The owner's placeholder precedes those in `rest`, so callers must pass the owner as the first
// value.
static std::string select_rows(std::string_view rest) {
  return select_records<ApiKeyRow>({.table = "api_keys"}) + fmt::format("WHERE m.owner_user_token = ? {}", rest);
}

Result<std::optional<ApiKeyRow>, DatabaseError> get_api_key_by_token(Transactor db, const UserToken& owner,
                                                                     const ApiKeyToken& token) {
  return db.fetch_optional<ApiKeyRow>(select_rows("AND token = ? LIMIT 1"), owner, token);
}

Result<std::vector<ApiKeyRow>, DatabaseError> list_api_keys_for_user(Transactor db, const UserToken& owner,
                                                                     uint32_t limit, uint32_t offset) {
  // Ordering by id also ranks keys made within the same second.
  return db.fetch_all<ApiKeyRow>(select_rows("ORDER BY id DESC LIMIT ? OFFSET ?"), owner, limit, offset);
}

}  // namespace mysql_queries
