// Endpoints with which anyone can view a category, and users can propose new ones and add their voices to them.
#include "lib/deprecated/http_server_common/request.h"
#include "lib/webrig_helpers/response_serializers.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"
#include "service/web/lumora_web/http_server/deprecated_endpoints/categories/category_details.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure, mysql_queries::ModelCategory;

namespace {

// Keeps two outcomes apart: a failed query is logged and returned as an error, while a missing
// category is a successful but empty result. Each caller therefore has to test the optional and
// choose its own "not found" answer.
Result<std::optional<ModelCategory>, DatabaseError> find_category(Transactor db, std::string_view token) {
  auto category =
      TRY(log_failure(LogLevel::Warn, "error looking up category", mysql_queries::get_category_by_token(db, token)));
  if (!category) log_warn("could not find category");
  return category;
}

// The success flag is part of the JSON body and stays true, since failures are answered through
// the error type.
struct GetCategoryResponse {
  bool success = true;
  CategoryDetails category;
};

// Also returns categories that are deleted or not approved yet.
Result<GetCategoryResponse, CommonWebError> get_category(Call& call, PathValue<std::string> token) {
  // A session is optional here. Without one, user is empty and the request goes on as that of an
  // anonymous viewer.
  auto user = TRY(find_user_session(call));
  auto category = TRY(find_category(call.server.mysql, *token));
  if (!category) return fail(CommonWebError::NotFound);
  // The test of user comes first because it may be empty. Only viewers who can ban users get the
  // moderation comments.
  return GetCategoryResponse{.category = CategoryDetails::of(*category, user && user->permissions.can_ban_users)};
}

// The first three fields are optional so that create_category can answer a missing one with its
// own message, though it requires all of them.
struct CreateCategoryRequest {
  std::optional<std::string> name;
  std::optional<model_categories::ModelType> model_type;
  std::optional<std::string> idempotency_token;
  // These are ignored unless the caller is staff.
  std::optional<bool> can_directly_have_models, can_have_subcategories, can_only_mods_apply;
};

struct CreateCategoryResponse {
  bool success = true;
  ModelCategoryToken token;
};

// Stores a proposed category under a newly generated token and returns that token. The required
// fields are checked one after another, so a request that lacks several of them is told only about
// the first: model type, then idempotency token, then name.
Result<CreateCategoryResponse, CommonWebError> create_category(Call& call, CreateCategoryRequest request) {
  auto user = TRY(require_user_session_even_if_banned(call));
  if (!request.model_type) return fail(CommonWebError::bad_input("no model type"));
  if (!request.idempotency_token) return fail(CommonWebError::bad_input("no idempotency token provided"));
  if (!request.name) return fail(CommonWebError::bad_input("no name provided"));
  // A new category has had no later update, so the same address is stored for its creation and its
  // last update.
  auto ip_address = get_request_ip(call.request);
  mysql_queries::NewModelCategory category{.token = ModelCategoryToken::generate(),
                                           .uuid_idempotency_token = *request.idempotency_token,
                                           .model_type = *request.model_type,
                                           .name = *request.name,
                                           .creator_user_token = user.user_token,
                                           .creator_ip_address_creation = ip_address,
                                           .creator_ip_address_last_update = ip_address};
  // A category made by someone who can ban users is approved at once, with its creator recorded as
  // the moderator. Flags missing from the request become true, false and false: it can have
  // voices, can't have subcategories and is open to all users. For other callers these members
  // keep the defaults of NewModelCategory.
  if (user.permissions.can_ban_users) {
    category.is_mod_approved = true;
    category.maybe_mod_user_token = user.user_token;
    category.can_directly_have_models = request.can_directly_have_models.value_or(true);
    category.can_have_subcategories = request.can_have_subcategories.value_or(false);
    category.can_only_mods_apply = request.can_only_mods_apply.value_or(false);
  }
  TRY(log_failure(LogLevel::Warn, "Create category edit DB error",
                  mysql_queries::create_category(call.server.mysql, category)));
  // The token can be moved out because the row has been written by now and category isn't used
  // again.
  return CreateCategoryResponse{.token = std::move(category.token)};
}

// ---- adding and removing voices ----

struct AssignTtsCategoryRequest {
  ModelCategoryToken category_token;
  TtsModelToken tts_model_token;
  // True adds the voice to the category and false removes it.
  bool assign;
};

// The constructors convert implicitly, which lets TRY pass on database and session errors from
// functions that return this type.
struct AssignTtsCategoryError {
  // The order matters: words_of and the table of statuses in error_response are both matched to
  // these values by position. A new kind needs an entry at the same place in each.
  enum Kind : uint8_t { CategoryNotFound, CategoryNotApplicable, ModelNotFound, NotAuthorized, ServerError };
  friend constexpr auto words_of(Kind) {
    return words("CategoryNotFound", "CategoryNotApplicable", "ModelNotFound", "NotAuthorized", "ServerError");
  }
  Kind kind;

  AssignTtsCategoryError(Kind kind) : kind(kind) {}
  AssignTtsCategoryError(const DatabaseError&) : kind(ServerError) {}
  // Only NotAuthorized keeps its meaning. Other web errors become ServerError, so their own status
  // and message don't reach the client.
  AssignTtsCategoryError(const CommonWebError& error)
      : kind(error.kind() == CommonWebError::NotAuthorized ? NotAuthorized : ServerError) {}
  http::Response error_response() const {
    // Indexed by kind. For example, CategoryNotApplicable has the value 1 and gives status 400,
    // and NotAuthorized has the value 3 and gives 401.
    constexpr int statuses[] = {404, 400, 404, 401, 500};
    return NamedError{statuses[kind], std::string(to_str(kind))}.error_response();
  }
};

// Logs the reason with the token it concerns and returns the error, so that a check can refuse in
// one statement. The reason stays in the log, and the client sees only the kind.
std::unexpected<AssignTtsCategoryError> refuse(AssignTtsCategoryError error, std::string_view why,
                                               std::string_view what) {
  log_warn("{}: {}", why, what);
  return fail(error);
}

// Decides whether the user may change the assignments of this category. The rules on staff-only,
// deleted and unapproved categories are waived for users who can delete the voices of others, but
// the last rule holds for them too.
Result<void, AssignTtsCategoryError> check_category(const SessionUserRecord& user, const ModelCategory& category,
                                                    bool assign) {
  using enum AssignTtsCategoryError::Kind;
  if (!user.permissions.can_delete_other_users_tts_models) {
    if (category.can_only_mods_apply)
      return refuse(NotAuthorized, "user is not allowed to assign this category", user.user_token.text);
    if (category.deleted_at || category.is_mod_approved != true)
      return refuse(ModelNotFound, "user is not allowed to see this category", user.user_token.text);
  }
  // Checked only when adding. A voice can still be removed from a category that no longer accepts
  // voices.
  if (assign && !category.can_directly_have_models)
    return refuse(CategoryNotApplicable, "category cannot have models", category.category_token);
  return {};
}

// Decides whether the user may change the categories of this voice. Users who can edit the voices
// of others pass as soon as the voice is found. Anyone else must have created it, and it must not
// be locked.
Result<void, AssignTtsCategoryError> check_voice(Transactor db, const SessionUserRecord& user, std::string_view token) {
  using enum AssignTtsCategoryError::Kind;
  // The lookup itself applies this flag, so a deleted voice that the user may not see is answered
  // like one that doesn't exist.
  bool can_see_deleted = user.permissions.can_delete_other_users_tts_models;
  auto voice = TRY(log_failure(LogLevel::Warn, "error looking up model",
                               mysql_queries::get_tts_model_by_token(db, token, can_see_deleted)));
  if (!voice) {
    log_warn("could not find model");
    return fail(ModelNotFound);
  }
  if (user.permissions.can_edit_other_users_tts_models) return {};
  if (voice->creator_user_token != user.user_token.text)
    return refuse(NotAuthorized, "user is not allowed to add categories to model", user.user_token.text);
  // Either lock is enough to refuse, even for the creator of the voice.
  if (voice->is_locked_from_user_modification || voice->is_locked_from_use) return fail(NotAuthorized);
  return {};
}

// Adds or removes one voice. The category is loaded and checked before the voice, so if both would
// be refused, the client learns about the category. Nothing is written until both checks have
// passed.
Result<SimpleGenericJsonSuccess, AssignTtsCategoryError> assign_tts_category(Call& call,
                                                                             AssignTtsCategoryRequest request) {
  auto user = TRY(require_user_session_even_if_banned(call));
  const auto& mysql = call.server.mysql;
  auto category = TRY(find_category(mysql, request.category_token.text));
  if (!category) return fail(AssignTtsCategoryError::CategoryNotFound);
  TRY(check_category(user, *category, request.assign));
  TRY(check_voice(mysql, user, request.tts_model_token.text));
  // A removal is written in the same way as an addition, with is_assigned set to false, along with
  // who made the change and from which address.
  mysql_queries::TtsCategoryAssignment assignment{.model_token = request.tts_model_token.text,
                                                  .category_token = category->category_token,
                                                  .is_assigned = request.assign,
                                                  .editor_user_token = user.user_token,
                                                  .ip_address = get_request_ip(call.request)};
  // The function is found without its namespace because the type of assignment belongs to
  // mysql_queries.
  TRY(log_failure(LogLevel::Error, "Assign category edit DB error", upsert_tts_category_assignment(mysql, assignment)));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response get_category_handler(Call& call) { return answer(call, get_category); }
http::Response create_category_handler(Call& call) { return answer(call, create_category); }
http::Response assign_tts_category_handler(Call& call) { return answer(call, assign_tts_category); }
