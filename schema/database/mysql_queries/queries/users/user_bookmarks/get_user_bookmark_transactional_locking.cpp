/*
 * Reads one bookmark with FOR UPDATE, found either by user and entity or by its own token. Both
 * lookups share one query and differ in the condition.
 */
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"

namespace mysql_queries {

// The condition becomes part of the SQL text, so pass fixed text with placeholders and bind the
// values separately.
static std::string lock_where(std::string_view condition) {
  return fmt::format(R"(
      SELECT token, entity_type, entity_token, user_token, created_at, updated_at, deleted_at
      FROM user_bookmarks
      WHERE {}
      FOR UPDATE)",
                     condition);
}

Result<std::optional<LockedUserBookmark>, DatabaseError> get_user_bookmark_transactional_locking(
    mysql::Transaction& transaction, const UserToken& user, const UserBookmarkEntityToken& entity) {
  // A bookmark that doesn't exist yet has no row to lock, so a second request for this user has to
  // wait here, before it reads.
  TRY(lock_user(transaction, user));
  return Transactor(transaction)
      .fetch_optional<LockedUserBookmark>(lock_where("user_token = ? AND entity_type = ? AND entity_token = ?"), user,
                                          entity.type, entity.token);
}

Result<std::optional<LockedUserBookmark>, DatabaseError> get_user_bookmark_transactional_locking(
    mysql::Transaction& transaction, const UserBookmarkToken& bookmark) {
  return Transactor(transaction).fetch_optional<LockedUserBookmark>(lock_where("token = ?"), bookmark);
}

}  // namespace mysql_queries
