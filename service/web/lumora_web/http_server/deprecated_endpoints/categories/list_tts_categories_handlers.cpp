// Endpoints that return the public categories and the voices in them. Both come from caches, so changes appear late.
#include "lib/webrig_helpers/response_serializers.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/deprecated_endpoints/categories/category_map.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// The defaults are those of the synthetic categories.
struct DisplayCategory {
  std::string category_token;
  std::optional<std::string> maybe_super_category_token;
  model_categories::ModelType model_type = model_categories::ModelType::Tts;
  // The second name is the one for dropdowns. Both overloads of display fill it, with the ordinary
  // name if there is no special one.
  std::string name, name_for_dropdown;
  bool can_directly_have_models = false, can_have_subcategories = false, can_only_mods_apply = true;
  // Stays unset for synthetic categories, which have no stored review.
  std::optional<bool> is_mod_approved;
  bool is_synthetic = true;
  bool should_be_sorted = true;  // whether clients should sort the voices of the category
  DateTime created_at = {}, updated_at = {};
  std::optional<DateTime> deleted_at;
};

// The few values in which the synthetic categories differ from each other. The rest comes from the
// defaults of DisplayCategory.
struct SyntheticCategory {
  const char *category_token, *name;
  bool should_be_sorted;
};

// The tokens are the same constants under which the computed map stores its voices, so clients can
// look up these entries like those of any other category.
constexpr SyntheticCategory SYNTHETIC_CATEGORY_LIST[] = {
    {latest_models_category, "Latest Voices 🎁", false},
    {trending_models_category, "Trending Voices 🔥", true},
};

// Leaves out the flags on purpose: the defaults say that the category can't be given voices or
// subcategories and that it is synthetic.
DisplayCategory display(const SyntheticCategory& category) {
  return {.category_token = category.category_token,
          .name = category.name,
          .name_for_dropdown = category.name,
          .should_be_sorted = category.should_be_sorted};
}

// Sets is_synthetic to false explicitly, since the default is true. The model type isn't taken
// from the row and stays Tts, and should_be_sorted stays true. A row named "Characters" without a
// dropdown name gets "Characters" for both names.
DisplayCategory display(const mysql_queries::ModelCategory& row) {
  return {.category_token = row.category_token,
          .maybe_super_category_token = row.maybe_super_category_token,
          .name = row.name,
          .name_for_dropdown = row.maybe_dropdown_name.value_or(row.name),
          .can_directly_have_models = row.can_directly_have_models,
          .can_have_subcategories = row.can_have_subcategories,
          .can_only_mods_apply = row.can_only_mods_apply,
          .is_mod_approved = row.is_mod_approved,
          .is_synthetic = false,
          .created_at = row.created_at,
          .updated_at = row.updated_at,
          .deleted_at = row.deleted_at};
}

struct ListTtsCategoriesResponse {
  bool success = true;
  std::vector<DisplayCategory> categories;
};

// Returns the public categories in the order of the cached list, followed by the synthetic ones.
// If the list can't be loaded, the whole request fails, and the synthetic categories aren't sent
// alone.
Result<ListTtsCategoriesResponse, CommonWebError> list_tts_categories(Call& call) {
  auto rows = TRY(mysql_queries::log_failure(
      LogLevel::Error, "error querying categories from db/cache",
      list_cached_tts_categories_for_public_dropdown(call.server.category_list, call.server.mysql)));
  ListTtsCategoriesResponse response;
  for (const auto& row : rows) response.categories.push_back(display(row));
  for (const auto& category : SYNTHETIC_CATEGORY_LIST) response.categories.push_back(display(category));
  return response;
}

struct ListFullyComputedAssignedTtsCategoriesResponse {
  bool success = true;
  ModelTokensByCategoryToken category_token_to_tts_model_tokens;
};

// Returns the computed map, from the cache if it hasn't expired. Otherwise this request computes
// the map itself, which takes several queries and a long computation, and stores it for those that
// follow.
Result<ListFullyComputedAssignedTtsCategoriesResponse, NamedError> list_fully_computed_assigned_tts_categories(
    Call& call) {
  const auto& server = call.server;
  if (auto cached = server.category_assignments.grab_copy_without_bump_if_unexpired()) {
    log_info("Serving TTS category assignments from cache");
    return ListFullyComputedAssignedTtsCategoriesResponse{.category_token_to_tts_model_tokens = *std::move(cached)};
  }
  auto computed = query_and_construct_payload(server.category_list, server.mysql);
  // The cause has already been logged, so the client gets only a general error. Nothing is stored
  // in the cache, and the next request tries again.
  if (!computed) return fail(NamedError{500, "ServerError"});
  // The copy has to be stored before the next statement moves the map out of computed.
  server.category_assignments.store_copy(*computed);
  return ListFullyComputedAssignedTtsCategoriesResponse{.category_token_to_tts_model_tokens = *std::move(computed)};
}

}  // namespace

http::Response list_tts_categories_handler(Call& call) { return answer(call, list_tts_categories); }
http::Response list_fully_computed_assigned_tts_categories_handler(Call& call) {
  return answer(call, list_fully_computed_assigned_tts_categories);
}
