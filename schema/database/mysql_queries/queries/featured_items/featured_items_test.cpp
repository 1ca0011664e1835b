/*
 * Takes one entity through featuring, removal and featuring again, next to neighbours that share
 * its type or its token.
 */
#include "schema/database/mysql_queries/queries/featured_items/featured_items.h"

#include <gtest/gtest.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

TEST(FeaturedItems, CanBeFeaturedAgain) {
  TestDatabase db;
  const FeaturedItemEntity file{FeaturedItemEntityType::MediaFile, "m_1"};
  auto is_featured = [&] { return must(get_is_featured_by_token(db, file)); };
  // Each neighbour matches `file` in one half of the key only, so a query that ignores either half
  // would report `file` as featured.
  must(upsert_featured_item(db, {FeaturedItemEntityType::User, "m_1"}));
  must(upsert_featured_item(db, {FeaturedItemEntityType::MediaFile, "m_2"}));
  // Removing an entity that was never featured succeeds and changes nothing.
  must(delete_featured_item(db, file));
  EXPECT_FALSE(is_featured());
  must(upsert_featured_item(db, file));
  EXPECT_TRUE(is_featured());
  must(delete_featured_item(db, file));
  EXPECT_FALSE(is_featured());
  must(upsert_featured_item(db, file));
  EXPECT_TRUE(is_featured());
  EXPECT_TRUE(must(get_is_featured_by_token(db, {FeaturedItemEntityType::MediaFile, "m_2"})));
}

}  // namespace
}  // namespace mysql_queries
