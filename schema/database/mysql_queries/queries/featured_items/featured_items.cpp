/*
 * Keeps one row per featured entity and switches it on and off through `deleted_at`, which is NULL
 * while the entity is featured.
 */
#include "schema/database/mysql_queries/queries/featured_items/featured_items.h"

namespace mysql_queries {

// Relies on a unique key over type and token: a second insert then revives the old row.
Result<void, DatabaseError> upsert_featured_item(Transactor db, const FeaturedItemEntity& entity) {
  TRY(db.execute(
      "INSERT INTO featured_items SET entity_type = ?, entity_token = ? ON DUPLICATE KEY UPDATE deleted_at = NULL",
      entity.type, entity.token));
  return {};
}

Result<void, DatabaseError> delete_featured_item(Transactor db, const FeaturedItemEntity& entity) {
  TRY(db.execute("UPDATE featured_items SET deleted_at = CURRENT_TIMESTAMP WHERE entity_type = ? AND entity_token = ?",
                 entity.type, entity.token));
  return {};
}

Result<bool, DatabaseError> get_is_featured_by_token(Transactor db, const FeaturedItemEntity& entity) {
  // EXISTS yields one row even when nothing matches, so fetch_one suits.
  return db.fetch_one<bool>(R"(
      SELECT EXISTS (
        SELECT 1 FROM featured_items WHERE entity_type = ? AND entity_token = ? AND deleted_at IS NULL
      ))",
                            entity.type, entity.token);
}

}  // namespace mysql_queries
