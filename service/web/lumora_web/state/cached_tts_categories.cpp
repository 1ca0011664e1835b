/*
 * Answers from the cache if it can, and otherwise queries, sorts and stores the categories; a
 * failed query stores nothing.
 */
#include "service/web/lumora_web/state/cached_tts_categories.h"

#include "lib/log/log.h"
#include "lib/natural_order/natural_order.h"

Result<CategoryList> list_cached_tts_categories_for_public_dropdown(const SingleItemTtlCache<CategoryList>& cache,
                                                                    Transactor db) {
  if (auto cached = cache.grab_copy_without_bump_if_unexpired()) return *std::move(cached);
  auto categories = mysql_queries::list_categories(db, {.maybe_model_type = model_categories::ModelType::Tts});
  if (!categories) {
    log_error("DB error: {}", categories.error().display());
    // The details go only to the log, not to the caller.
    return fail("database error");
  }
  auto shown_name = [](const auto& category) { return category.maybe_dropdown_name.value_or(category.name); };
  // Sorting before storing spares cache hits the work. Categories with equal names keep the order
  // of the query.
  std::ranges::stable_sort(
      *categories, [&](const auto& a, const auto& b) { return natural_order(shown_name(a), shown_name(b)) < 0; });
  cache.store_copy(*categories);
  return *std::move(categories);
}
