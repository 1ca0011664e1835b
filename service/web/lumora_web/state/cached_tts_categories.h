#pragma once
#include "lib/caching/single_item_ttl_cache.h"
#include "schema/database/mysql_queries/queries/model_categories/model_categories.h"

using CategoryList = std::vector<mysql_queries::ModelCategory>;

struct ModelTokensByCategoryToken {
  // The voices of each category and of all below it, in the order in which they are shown.
  std::map<std::string, std::vector<std::string>> recursive;
};

// The approved categories of voices by the names under which people look them up, from the cache while that is fresh.
Result<CategoryList> list_cached_tts_categories_for_public_dropdown(const SingleItemTtlCache<CategoryList>& cache,
                                                                    Transactor db);
