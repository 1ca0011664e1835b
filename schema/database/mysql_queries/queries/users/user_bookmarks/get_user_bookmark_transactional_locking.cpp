#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"

namespace mysql_queries {

// The join is there to lock the entity's counts as well.
static std::string lock_where(std::string_view bookmarks, std::string_view condition) {
  return fmt::format(R"(
      SELECT
        b.token,
        b.entity_type,
        b.entity_token,
        b.user_token,
        es.bookmark_count AS unused_bookmark_count,
        b.created_at,
        b.updated_at,
        b.deleted_at
      FROM {}
      LEFT OUTER JOIN entity_stats AS es ON b.entity_type = es.entity_type AND b.entity_token = es.entity_token
      WHERE {}
      FOR UPDATE)",
                     bookmarks, condition);
}

Result<std::optional<LockedUserBookmark>, DatabaseError> get_user_bookmark_transactional_locking(
    mysql::Transaction& transaction, const UserBookmarkEntityToken& entity) {
  auto statement = lock_where("user_bookmarks AS b", "b.entity_type = ? AND b.entity_token = ?");
  return Transactor(transaction).fetch_optional<LockedUserBookmark>(statement, entity.type, entity.token);
}

Result<std::optional<LockedUserBookmark>, DatabaseError> get_user_bookmark_transactional_locking(
    mysql::Transaction& transaction, const UserBookmarkToken& bookmark_of_the_entity) {
  auto statement = lock_where(
      "user_bookmarks AS named "
      "JOIN user_bookmarks AS b ON named.entity_type = b.entity_type AND named.entity_token = b.entity_token",
      "named.token = ?");
  return Transactor(transaction).fetch_optional<LockedUserBookmark>(statement, bookmark_of_the_entity);
}

}  // namespace mysql_queries
