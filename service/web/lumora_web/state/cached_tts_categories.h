#pragma once
#include "lib/caching/single_item_ttl_cache.h"
#include "schema/database/mysql_queries/queries/model_categories/model_categories.h"

using CategoryList = std::vector<mysql_queries::ModelCategory>;

struct ModelTokensByCategoryToken {
  // The voices of each category and of all categories below it, in the order in which they are displayed.
  std::map<std::string, std::vector<std::string>> recursive;
};

// Returns the approved categories of voices, sorted by the names that users see. Uses the cache until it expires.
Result<CategoryList> list_cached_tts_categories_for_public_dropdown(const SingleItemTtlCache<CategoryList>& cache,
                                                                    Transactor db);
