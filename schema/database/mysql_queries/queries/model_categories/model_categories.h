#pragma once
// Categories of the older voices. Staff must approve a category before everyone can see it.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/model_weights.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct ModelCategory {
  std::string category_token;
  std::string model_type;
  std::optional<std::string> maybe_super_category_token;
  bool can_directly_have_models;
  bool can_have_subcategories;
  bool can_only_mods_apply;
  std::string name;
  std::optional<std::string> maybe_dropdown_name;
  std::optional<std::string> creator_user_token;  // absent, like the next three, if the creator no longer exists
  std::optional<std::string> creator_username;
  std::optional<std::string> creator_display_name;
  std::optional<std::string> creator_gravatar_hash;
  std::string creator_ip_address_creation;
  std::string creator_ip_address_last_update;
  std::optional<bool> is_mod_approved;  // absent until staff have reviewed it
  std::optional<std::string> maybe_mod_comments;
  std::optional<std::string> maybe_mod_user_token;
  DateTime created_at;
  DateTime updated_at;
  std::optional<DateTime> deleted_at;
};
// Returns deleted and unapproved categories, too, but none whose creator no longer exists.
Result<std::optional<ModelCategory>, DatabaseError> get_category_by_token(Transactor db, std::string_view token);

enum class ViewState : uint8_t { Exclude, Include, Only };
constexpr auto words_of(ViewState) { return words("exclude", "include", "only"); }
struct ModelCategoryFilter {
  std::optional<model_categories::ModelType> maybe_model_type;
  ViewState deleted = ViewState::Exclude;
  ViewState unapproved = ViewState::Exclude;
  std::optional<UserToken> maybe_scope_creator_user_token;
};
// The order is unspecified.
Result<std::vector<ModelCategory>, DatabaseError> list_categories(Transactor db, const ModelCategoryFilter& filter);

// Returns whether the category is a direct or indirect subcategory of the other one.
Result<bool, DatabaseError> is_category_below(Transactor db, std::string_view token, std::string_view other_token);

struct NewModelCategory {
  ModelCategoryToken token;
  std::string uuid_idempotency_token;
  model_categories::ModelType model_type;
  std::string name;
  UserToken creator_user_token;
  std::string creator_ip_address_creation;
  std::string creator_ip_address_last_update;
  bool is_mod_approved = false;
  std::optional<UserToken> maybe_mod_user_token;
  bool can_directly_have_models = true;
  bool can_have_subcategories = false;
  bool can_only_mods_apply = false;
};
Result<void> create_category(Transactor db, const NewModelCategory& category);

struct ModelCategoryChange {
  std::string name;
  std::optional<std::string> maybe_dropdown_name;
  bool can_directly_have_models;
  bool can_have_subcategories;
  bool can_only_mods_apply;
  std::optional<std::string> maybe_super_category_token;
  std::optional<bool> is_mod_approved;
  std::optional<std::string> maybe_mod_user_token;
  std::optional<std::string> maybe_mod_comments;
};
// These functions do nothing if the category doesn't exist.
Result<void, DatabaseError> update_model_category(Transactor db, std::string_view token,
                                                  const ModelCategoryChange& change);
Result<void, DatabaseError> toggle_model_category_soft_delete(Transactor db, std::string_view token, bool is_deleted);

struct TtsCategoryAssignment {
  std::string model_token;
  std::string category_token;
  bool is_assigned;
  UserToken editor_user_token;
  std::string ip_address;
};
// Adds a voice to a category, or removes it. Removing it keeps the row, marked as deleted, or inserts such a row if
// there is none.
Result<void, DatabaseError> upsert_tts_category_assignment(Transactor db, const TtsCategoryAssignment& assignment);

}  // namespace mysql_queries
