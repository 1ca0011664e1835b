/*
 * Looks up one user's bookmarks for a set of entity tokens in a single query, then converts the
 * stored rows to the public type.
 */
#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"

namespace mysql_queries {

namespace {

// The entity type stays text here, so that a value the enum doesn't know can be replaced row by
// row below.
struct StoredBookmark {
  UserBookmarkToken token;
  std::string entity_type, entity_token;
  std::optional<DateTime> maybe_deleted_at;
};

}  // namespace

Result<std::vector<BatchUserBookmark>, DatabaseError> batch_get_user_bookmarks(
    Transactor db, const UserToken& user, const std::set<std::string>& entity_tokens) {
  // Tokens are matched without their type, so one token can bring back bookmarks of several types.
  // Deleted ones come too, and the caller must look at maybe_deleted_at.
  auto found = fetch_in<StoredBookmark>(db, R"(
      SELECT token, entity_type, entity_token, deleted_at AS maybe_deleted_at
      FROM user_bookmarks
      WHERE user_token = ? AND entity_token IN ({}))",
                                        {user}, entity_tokens);
  auto rows = TRY(log_failure(LogLevel::Error, "error querying", std::move(found)));
  std::vector<BatchUserBookmark> bookmarks;
  for (auto& row : rows)  // an unknown entity type must not hide the other bookmarks
    bookmarks.push_back(
        {std::move(row.token),
         find_str<UserBookmarkEntityType>(row.entity_type).value_or(UserBookmarkEntityType::W2lTemplate),
         std::move(row.entity_token), row.maybe_deleted_at});
  return bookmarks;
}

}  // namespace mysql_queries
