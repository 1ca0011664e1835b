/*
 * Checks the order of the categories, the omission of unapproved ones and the use of the cache
 * against a test database.
 */
#include "service/web/lumora_web/state/cached_tts_categories.h"

#include <gtest/gtest.h>

#include "tests/testing/test_database.h"

TEST(CachedTtsCategories, AreInNaturalOrderAndCached) {
  TestDatabase db;
  auto insert = [&](const char* name, std::optional<std::string> dropdown_name, bool is_approved = true) {
    db.insert("model_categories", {{"name", name},
                                   {"maybe_dropdown_name", dropdown_name},
                                   {"model_type", "tts"},
                                   {"is_mod_approved", is_approved}});
  };
  auto names = [&](const SingleItemTtlCache<CategoryList>& cache) {
    std::string names;
    // Lists the stored name, not the shown one, so zebras comes first because it is sorted as
    // Animals.
    for (auto& category : must(list_cached_tts_categories_for_public_dropdown(cache, db))) names += category.name + ",";
    return names;
  };
  insert("Part 10", {});
  insert("unseen", {}, false);
  insert("zebras", "Animals");
  insert("part 2", {});
  auto cache = SingleItemTtlCache<CategoryList>::create_with_duration(std::chrono::hours(1));
  // Numbers are compared by value and case is ignored, so part 2 precedes Part 10.
  EXPECT_EQ(names(cache), "zebras,part 2,Part 10,");
  insert("new", {});
  EXPECT_EQ(names(cache), "zebras,part 2,Part 10,");
  // This other cache is still empty, so the new row appears.
  EXPECT_EQ(names(SingleItemTtlCache<CategoryList>::create_with_duration({})), "zebras,new,part 2,Part 10,");
}
