/*
 * Reads pages of impersonation requests together with the names of both users. The two queries
 * share one SELECT and differ only in the condition put into it. Paging goes by id rather than by
 * offset, so requests added between two calls do not shift the next page.
 */
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/user_impersonation_requests/user_impersonation_requests.h"

namespace mysql_queries {

// The conditions become part of the SQL text, so pass only constants, with a ? for each value.
// LIMIT has the last placeholder, hence page_size is the last argument of both callers. The inner
// joins drop a request if either user has no row in users.
static std::string select_where(std::string_view conditions) {
  return fmt::format(R"(
      SELECT
        uir.id,
        uir.impersonator_user_token,
        impersonator.username AS impersonator_username,
        impersonator.display_name AS impersonator_display_name,
        uir.impersonated_user_token,
        impersonated.username AS impersonated_username,
        impersonated.display_name AS impersonated_display_name,
        uir.is_redeemed,
        (uir.expires_at < NOW()) AS is_expired,
        uir.expires_at,
        uir.created_at,
        uir.updated_at
      FROM user_impersonation_requests uir
      JOIN users impersonator ON impersonator.token = uir.impersonator_user_token
      JOIN users impersonated ON impersonated.token = uir.impersonated_user_token
      WHERE {}
      ORDER BY uir.id DESC
      LIMIT ?)",
                     conditions);
}

Result<std::vector<UserImpersonationRequestListItem>, DatabaseError> list_user_impersonation_requests(
    Transactor db, std::optional<uint64_t> maybe_cursor, int64_t page_size) {
  return db.fetch_all<UserImpersonationRequestListItem>(select_where("uir.id < ?"), cursor_or_newest(maybe_cursor),
                                                        page_size);
}

Result<std::vector<UserImpersonationRequestListItem>, DatabaseError> list_user_impersonation_requests_for_user(
    Transactor db, const UserToken& impersonated_user, std::optional<uint64_t> maybe_cursor, int64_t page_size) {
  return db.fetch_all<UserImpersonationRequestListItem>(select_where("uir.impersonated_user_token = ? AND uir.id < ?"),
                                                        impersonated_user, cursor_or_newest(maybe_cursor), page_size);
}

}  // namespace mysql_queries
