#pragma once
// Determines which voices belong to which category: those that were assigned to it, and those of all categories below
// it.
#include "service/web/lumora_web/state/cached_tts_categories.h"

// Voices can't be assigned to these two categories, which are computed.
inline constexpr const char* latest_models_category = "SYNTHETIC_CATEGORY:LATEST_MODELS";
inline constexpr const char* trending_models_category = "SYNTHETIC_CATEGORY:TRENDING_MODELS";

// Returns the voices of all categories. Categories without voices are left out, except for the two above. Logs its
// failures.
Result<ModelTokensByCategoryToken> query_and_construct_payload(const SingleItemTtlCache<CategoryList>& category_cache,
                                                               const mysql::Pool& mysql);
