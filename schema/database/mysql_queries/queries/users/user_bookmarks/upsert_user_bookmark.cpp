/*
 * Writes bookmarks inside the caller's transaction. Removal only marks the row, and adding the
 * bookmark again clears the mark.
 */
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"

namespace mysql_queries {

Result<void, DatabaseError> upsert_user_bookmark(mysql::Transaction& transaction, const UserBookmarkToken& new_token,
                                                 const UserToken& user, const UserBookmarkEntityToken& entity) {
  Transactor db(transaction);
  // Restoring relies on a unique key of the table. On a duplicate, new_token is dropped, and
  // version grows even if the bookmark wasn't deleted.
  TRY(db.execute(R"(
      INSERT INTO user_bookmarks
      SET token = ?, user_token = ?, entity_type = ?, entity_token = ?
      ON DUPLICATE KEY UPDATE deleted_at = NULL, version = version + 1)",
                 new_token, user, entity.type, entity.token));
  return {};
}

Result<void, DatabaseError> delete_user_bookmark(mysql::Transaction& transaction, const UserBookmarkToken& bookmark,
                                                 const UserToken& user) {
  Transactor db(transaction);
  // The user in the condition protects bookmarks of others. If no row matches, nothing changes and
  // the call still succeeds.
  TRY(db.execute(R"(
      UPDATE user_bookmarks
      SET deleted_at = CURRENT_TIMESTAMP, version = version + 1
      WHERE token = ? AND user_token = ?
      LIMIT 1)",
                 bookmark, user));
  return {};
}

}  // namespace mysql_queries
