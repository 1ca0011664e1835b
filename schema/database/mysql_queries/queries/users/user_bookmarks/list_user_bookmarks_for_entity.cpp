/*
 * Lists who bookmarked an entity and counts its bookmarks. Both skip deleted bookmarks, but the
 * numbers can differ: the list stops at 50 and needs a users row for the owner, while the count
 * does neither.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"

namespace mysql_queries {

Result<std::vector<EntityBookmark>, DatabaseError> list_user_bookmarks_for_entity(
    Transactor db, const UserBookmarkEntityToken& entity) {
  // Sorting by id means by first creation. A restored bookmark keeps its row, so it returns to its
  // old place rather than to the top.
  auto found = db.fetch_all<EntityBookmark>(R"(
      SELECT
        f.token,
        f.user_token,
        u.username,
        u.display_name AS user_display_name,
        u.email_gravatar_hash AS user_gravatar_hash,
        f.created_at,
        f.updated_at
      FROM user_bookmarks AS f
      JOIN users AS u ON f.user_token = u.token
      WHERE f.entity_type = ?
        AND f.entity_token = ?
        AND f.deleted_at IS NULL
      ORDER BY f.id DESC
      LIMIT 50)",
                                            entity.type, entity.token);
  return log_failure(LogLevel::Warn, "list user_bookmarks db error", std::move(found));
}

Result<uint64_t, DatabaseError> get_total_bookmark_count_for_entity(Transactor db,
                                                                    const UserBookmarkEntityToken& entity) {
  // COUNT(*) gives exactly one row, so an entity without bookmarks yields 0 rather than a missing
  // row.
  auto found = db.fetch_one<uint64_t>(R"(
      SELECT COUNT(*)
      FROM user_bookmarks
      WHERE entity_type = ?
        AND entity_token = ?
        AND deleted_at IS NULL)",
                                      entity.type, entity.token);
  return log_failure(LogLevel::Warn, "get_total_bookmark_count db error", std::move(found));
}

}  // namespace mysql_queries
