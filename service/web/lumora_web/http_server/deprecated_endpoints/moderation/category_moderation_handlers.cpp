// Endpoints with which staff review and organize categories. A request to change a category that doesn't exist succeeds
// without doing anything.
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/deprecated_endpoints/categories/category_details.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::ViewState, mysql_queries::log_failure;
using enum LogLevel;

namespace {

// The name and the four flags aren't optional, so an edit carries a value for each of them, even
// if it is meant to change just one.
struct EditCategoryRequest {
  std::string name;
  std::optional<std::string> maybe_dropdown_name;
  std::optional<ModelCategoryToken> maybe_super_category_token;
  bool can_directly_have_models, can_have_subcategories, can_only_mods_apply, is_mod_approved;
  std::optional<std::string> maybe_mod_comments;
};

// Keeps the categories a tree without loops. For example, if A contains B and B contains C, then C
// can't become the parent of A, because C is already below A. The parent must also exist and be
// allowed to have subcategories.
Result<void, CommonWebError> check_parent(Transactor db, std::string_view token, std::string_view parent_token) {
  constexpr std::string_view failure = "Category lookup DB error";
  // The shortest loop, a category inside itself, is found by comparing the tokens and needs no
  // query.
  if (parent_token == token) return fail(CommonWebError::bad_input("category cannot have itself as a parent"));
  auto parent = TRY(log_failure(Warn, failure, mysql_queries::get_category_by_token(db, parent_token)));
  // An unknown parent is an error, unlike an unknown category that is being edited. Otherwise the
  // category would refer to a parent that isn't there.
  if (!parent) return fail(CommonWebError::NotFound);
  if (!parent->can_have_subcategories) return fail(CommonWebError::bad_input("parent category cannot have children"));
  // The order of the tokens matters: this asks whether the proposed parent is below the edited
  // category. Swapped, it would ask whether the category is already below that parent, which is no
  // reason to refuse.
  if (TRY(log_failure(Warn, failure, mysql_queries::is_category_below(db, parent_token, token))))
    return fail(CommonWebError::bad_input("category cannot have one of its subcategories as a parent"));
  return {};
}

// Clears all optional fields that the request doesn't contain.
Result<SimpleGenericJsonSuccess, CommonWebError> edit_category(Call& call, PathValue<std::string> token,
                                                               EditCategoryRequest request) {
  // Checked before any lookup or change. The session is kept because the moderator's token is
  // recorded with the change.
  auto moderator = TRY(require_permission(call, &RolePermissions::can_ban_users, "no permission to edit categories"));
  const auto& mysql = call.server.mysql;
  // A request without a parent skips the check, since a category at the top level can't close a
  // loop.
  if (request.maybe_super_category_token) TRY(check_parent(mysql, *token, request.maybe_super_category_token->text));
  // Carries the whole new state of the category rather than the differences, so a field that is
  // added to the request must be copied here too, or edits will not store it.
  mysql_queries::ModelCategoryChange change{.name = request.name,
                                            .maybe_dropdown_name = request.maybe_dropdown_name,
                                            .can_directly_have_models = request.can_directly_have_models,
                                            .can_have_subcategories = request.can_have_subcategories,
                                            .can_only_mods_apply = request.can_only_mods_apply,
                                            .maybe_super_category_token = request.maybe_super_category_token.transform(
                                                [](auto& token) { return token.text; }),
                                            .is_mod_approved = request.is_mod_approved,
                                            .maybe_mod_user_token = moderator.user_token.text,
                                            .maybe_mod_comments = request.maybe_mod_comments};
  TRY(log_failure(Warn, "Edit category DB error", update_model_category(mysql, *token, change)));
  return SimpleGenericJsonSuccess{};
}

struct DeleteCategoryRequest {
  bool set_delete;  // false restores it
};

// Serves both directions: set_delete = true hides the category, and a later request with false
// brings it back. That works because the delete is a soft one, which keeps the row.
Result<SimpleGenericJsonSuccess, CommonWebError> delete_category(Call& call, PathValue<std::string> token,
                                                                 DeleteCategoryRequest request) {
  TRY(require_permission(call, &RolePermissions::can_ban_users, "no permission to delete categories"));
  TRY(log_failure(Warn, "Delete/undelete category edit DB error",
                  mysql_queries::toggle_model_category_soft_delete(call.server.mysql, *token, request.set_delete)));
  return SimpleGenericJsonSuccess{};
}

struct ListTtsCategoriesForModerationQueryParams {
  std::optional<ViewState> deleted, unapproved;
};

struct ListTtsCategoriesForModerationResponse {
  bool success = true;
  std::vector<CategoryDetails> categories;
};

Result<ListTtsCategoriesForModerationResponse, CommonWebError> list_tts_categories_for_moderation(
    Call& call, Query<ListTtsCategoriesForModerationQueryParams> query) {
  TRY(require_permission(call, &RolePermissions::can_ban_users, "no permission to edit categories"));
  // The model type is fixed, and the two view states have different defaults. A request without
  // parameters gets categories that aren't deleted, whether or not they are approved, so those
  // that wait for approval show up without asking.
  mysql_queries::ModelCategoryFilter filter{.maybe_model_type = model_categories::ModelType::Tts,
                                            .deleted = query->deleted.value_or(ViewState::Exclude),
                                            .unapproved = query->unapproved.value_or(ViewState::Include)};
  auto rows = TRY(log_failure(Warn, "DB error", list_categories(call.server.mysql, filter)));
  log_warn("Number of categories: {}", rows.size());
  ListTtsCategoriesForModerationResponse response;
  for (const auto& row : rows) response.categories.push_back(CategoryDetails::of(row, true));
  // Sorted here, after the rows are converted. The sort is stable, so categories with equal names
  // stay in the order in which the query returned them.
  std::ranges::stable_sort(response.categories, {}, &CategoryDetails::name);
  return response;
}

}  // namespace

http::Response edit_category_handler(Call& call) { return answer(call, edit_category); }
http::Response delete_category_handler(Call& call) { return answer(call, delete_category); }
http::Response list_tts_categories_for_moderation_handler(Call& call) {
  return answer(call, list_tts_categories_for_moderation);
}
