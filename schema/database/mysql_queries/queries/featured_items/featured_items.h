/*
 * Declares a switch per entity that can be set, cleared and read; type and token together identify
 * the entity, and repeated calls are fine.
 */
#pragma once
// Entities that staff have featured.
#include "lib/mysql/mysql.h"
#include "schema/public/entities.h"

namespace mysql_queries {

Result<void, DatabaseError> upsert_featured_item(Transactor db, const FeaturedItemEntity& entity);
Result<void, DatabaseError> delete_featured_item(Transactor db, const FeaturedItemEntity& entity);
Result<bool, DatabaseError> get_is_featured_by_token(Transactor db, const FeaturedItemEntity& entity);

}  // namespace mysql_queries
