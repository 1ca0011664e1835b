/*
 * Changes single rows of model_weights. Every function passes its SET assignments to one helper,
 * which adds the WHERE clause and runs the statement. Deletion only sets a timestamp, with
 * separate columns for users and moderators.
 */
#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"

namespace mysql_queries {

// The assignments become part of the SQL text, so they need one question mark per value, in the
// same order. The token goes last because WHERE follows SET.
static Result<void, DatabaseError> update(Transactor db, const ModelWeightToken& token, std::string_view assignments,
                                          mysql::Parameters values = {}) {
  values.emplace_back(token);
  TRY(db.execute(fmt::format("UPDATE model_weights SET {} WHERE token = ? LIMIT 1", assignments), std::move(values)));
  return {};
}

Result<void> update_weights(Transactor db, const ModelWeightToken& token, const ModelWeightChanges& changes) {
  std::string assignments;
  mysql::Parameters values;
  // Each assignment ends in a comma, which the version assignment below completes: a new title
  // gives "title = ?, version = version + 1". For the cover image, only the outer optional is
  // unwrapped, so an empty inner one is still written.
  auto set = [&](std::string_view column, const auto& maybe_value) {
    if (!maybe_value) return;
    assignments += fmt::format("{} = ?, ", column);
    values.emplace_back(*maybe_value);
  };
  set("title", changes.title);
  set("maybe_description_markdown", changes.description_markdown);
  set("maybe_description_rendered_html", changes.description_rendered_html);
  set("creator_set_visibility", changes.visibility);
  set("maybe_cover_image_media_file_token", changes.cover_image);
  set("maybe_ietf_language_tag", changes.ietf_language_tag);
  set("maybe_ietf_primary_language_subtag", changes.ietf_primary_language_subtag);
  // Without this check, a call without changes would still raise the version.
  if (values.empty()) return fail("No fields to update");
  TRY(update(db, token, assignments + "version = version + 1", std::move(values)));
  return {};
}

// Unlike update_weights, this leaves the version alone.
Result<void, DatabaseError> set_model_weight_cover_image(Transactor db, const ModelWeightToken& token,
                                                         const std::optional<MediaFileToken>& maybe_cover_image) {
  return update(db, token, "maybe_cover_image_media_file_token = ?", {maybe_cover_image});
}

Result<void, DatabaseError> delete_weights_as_user(Transactor db, const ModelWeightToken& token) {
  return update(db, token, "user_deleted_at = NOW()");
}

Result<void, DatabaseError> delete_weights_as_mod(Transactor db, const ModelWeightToken& token) {
  return update(db, token, "mod_deleted_at = NOW()");
}

Result<void, DatabaseError> undelete_weights_as_user(Transactor db, const ModelWeightToken& token) {
  return update(db, token, "user_deleted_at = NULL");
}

// Clears both columns, since either one alone keeps the weight deleted.
Result<void, DatabaseError> undelete_weights_as_mod(Transactor db, const ModelWeightToken& token) {
  return update(db, token, "user_deleted_at = NULL, mod_deleted_at = NULL");
}

}  // namespace mysql_queries
