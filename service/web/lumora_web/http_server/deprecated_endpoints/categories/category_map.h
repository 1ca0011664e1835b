#pragma once
// Which voices belong to which category: those that were put into it, and those of every category below it.
#include "service/web/lumora_web/state/cached_tts_categories.h"

// Nobody puts voices into these two.
inline constexpr const char* latest_models_category = "SYNTHETIC_CATEGORY:LATEST_MODELS";
inline constexpr const char* trending_models_category = "SYNTHETIC_CATEGORY:TRENDING_MODELS";

// Has no key for a category without voices, but always those two. Logs its failures.
Result<ModelTokensByCategoryToken> query_and_construct_payload(const SingleItemTtlCache<CategoryList>& category_cache,
                                                               const mysql::Pool& mysql);
