/*
 * Builds the public map from category to voices. The rows are read first, over one connection, and
 * the rest is computed in memory on an offloaded task. There, hidden voices are dropped, each
 * voice is passed up to the ancestors of its categories, the two computed categories are added and
 * the lists are sorted by title. Hidden voices have to go before the map is built, because the
 * later steps take their voices from the filtered rows.
 */
#include "service/web/lumora_web/http_server/deprecated_endpoints/categories/category_map.h"

#include <ranges>

#include "lib/natural_order/natural_order.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"

using mysql_queries::log_failure, mysql_queries::TrendingModel, mysql_queries::TtsModelCategoryMap,
    mysql_queries::TtsModelRecordForList;

// The parent, if any, of each public category.
using CategoryIndex = std::map<std::string, std::optional<std::string>>;
using ModelsByCategory = std::map<std::string, std::set<std::string>>;

namespace {

// The upper limit for each of the two computed categories.
constexpr size_t models_of_synthetic_category = 30;

// Returns the category and its ancestors, up to the first one that isn't public. The parents may form a cycle.
std::set<std::string> recursively_find_category_ancestors(const std::string& category, const CategoryIndex& index) {
  // Doubles as the record of visited categories: insert fails on one that is already there, which
  // ends a cycle. If A has the parent B and B has the parent A, the walk from A returns A and B
  // and stops. A parent that isn't in the index ends the walk too, so ancestors above it aren't
  // reached.
  std::set<std::string> ancestors;
  auto entry = index.find(category);
  while (entry != index.end() && ancestors.insert(entry->first).second && entry->second)
    entry = index.find(*entry->second);
  return ancestors;
}

// Inverts the map from voice to categories, then adds the voices of each category to its
// ancestors. If voice V is assigned to C, whose parent is P, the result has V under both C and P.
ModelsByCategory recursive_category_to_model_map(const CategoryList& categories,
                                                 const TtsModelCategoryMap& categories_by_model) {
  CategoryIndex index;
  for (const auto& category : categories) index[category.category_token] = category.maybe_super_category_token;
  ModelsByCategory assigned;
  for (const auto& [model, its_categories] : categories_by_model)
    for (const auto& category : its_categories) assigned[category].insert(model);

  // The additions go into a copy, so that the loop reads only direct assignments and doesn't visit
  // entries that it has just added. One pass is enough because each category hands its voices to
  // all of its ancestors itself.
  auto all = assigned;
  for (const auto& [category, models] : assigned)
    for (const auto& ancestor : recursively_find_category_ancestors(category, index))
      all[ancestor].insert(models.begin(), models.end());
  return all;
}

// Chooses up to 30 of the newest voices. It sorts pointers, which leaves the records in place, and
// voices created at the same time are ordered by title so that the choice between them doesn't
// depend on the order of the rows.
void add_recent_models(ModelsByCategory& map, const std::vector<TtsModelRecordForList>& models) {
  std::vector<const TtsModelRecordForList*> newest;
  for (const auto& model : models) newest.push_back(&model);
  std::ranges::stable_sort(newest, [](const auto* a, const auto* b) {
    return a->created_at == b->created_at ? natural_order(a->title, b->title) < 0 : a->created_at > b->created_at;
  });
  // Assigning an empty set creates the entry even if there are no voices and drops whatever was
  // stored under this key.
  auto& members = map[latest_models_category] = {};
  for (const auto* model : newest | std::views::take(models_of_synthetic_category)) members.insert(model->model_token);
}

// Takes the first 30 trends of the three-hour window in the order in which they were read. The
// filter comes before the limit; otherwise trends of other windows would use up places.
void add_trending_models(ModelsByCategory& map, const std::vector<TrendingModel>& trends) {
  auto is_recent = [](const TrendingModel& trend) { return trend.window_name == WindowName::Last3Hours; };
  auto& members = map[trending_models_category] = {};
  for (const auto& trend : trends | std::views::filter(is_recent) | std::views::take(models_of_synthetic_category))
    members.insert(trend.model_token);
}

// Turns each set into a list ordered by title without regard to case, in natural order. Voices
// with equal titles stay in the order of their tokens, since they come from a set and the sort is
// stable.
ModelTokensByCategoryToken sort_models(const ModelsByCategory& map, const std::vector<TtsModelRecordForList>& models) {
  // The keys are views of the tokens in models, and sort_key returns views of the values. Neither
  // may change while the lists are being sorted.
  std::map<std::string_view, std::string> titles;
  for (const auto& model : models) titles[model.model_token] = to_lower(model.title);
  auto sort_key = [&](const std::string& token) -> std::string_view {
    auto title = titles.find(token);
    // A voice that isn't among the models has no title here and is placed as if it were called
    // "unnamed".
    return title == titles.end() ? std::string_view("unnamed") : title->second;
  };
  ModelTokensByCategoryToken sorted;
  for (const auto& [category, tokens] : map) {
    auto& list = sorted.recursive[category] = {tokens.begin(), tokens.end()};
    std::ranges::stable_sort(list, [](auto a, auto b) { return natural_order(a, b) < 0; }, sort_key);
  }
  return sorted;
}

struct CategoryMapRows {
  std::vector<TtsModelRecordForList> models;
  CategoryList categories;
  TtsModelCategoryMap categories_by_model;
  std::vector<TrendingModel> trends;
};

// Runs the queries one after another on a single connection and stops at the first failure, so a
// map is never built from partial rows. The categories may come from the cache, and can then be
// older than the other rows.
Result<CategoryMapRows> read_rows(const SingleItemTtlCache<CategoryList>& category_cache, const mysql::Pool& mysql) {
  constexpr auto level = LogLevel::Error;
  auto db = TRY(log_failure(level, "Could not acquire DB pool", mysql.acquire()));
  CategoryMapRows rows;
  rows.models = TRY(log_failure(level, "Error querying models", mysql_queries::list_tts_models(db)));
  rows.categories = TRY(log_failure(level, "Error querying categories",
                                    list_cached_tts_categories_for_public_dropdown(category_cache, db)));
  rows.categories_by_model = TRY(log_failure(level, "Error querying and building model category map",
                                             mysql_queries::fetch_and_build_tts_model_category_map(db)));
  rows.trends =
      TRY(log_failure(level, "Error querying trending TTS models", mysql_queries::list_trending_tts_models(db)));
  return rows;
}

// Removes hidden and private voices, because this map is public. Their creators get the categories of these voices with
// the list of voices.
void leave_out_hidden(CategoryMapRows& rows) {
  // The predicate also erases the voice from categories_by_model, because the assignments are a
  // second source of voices for the map. It has to do this before it returns, while the model is
  // still in its place.
  std::erase_if(rows.models, [&](const TtsModelRecordForList& model) {
    bool is_public = model.creator_set_visibility == Visibility::Public;
    if (!is_public) rows.categories_by_model.erase(model.model_token);
    return !is_public;
  });
}

}  // namespace

Result<ModelTokensByCategoryToken> query_and_construct_payload(const SingleItemTtlCache<CategoryList>& category_cache,
                                                               const mysql::Pool& mysql) {
  auto rows = TRY(read_rows(category_cache, mysql));
  // Loading is finished at this point, and the remaining work on all voices is long, so it is
  // handed over with that effort level.
  return runtime::offload(runtime::Effort::Long, [&] {
    leave_out_hidden(rows);
    auto map = recursive_category_to_model_map(rows.categories, rows.categories_by_model);
    add_recent_models(map, rows.models);
    add_trending_models(map, rows.trends);
    return sort_models(map, rows.models);
  });
}
