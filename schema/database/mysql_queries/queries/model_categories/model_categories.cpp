/*
 * Reads and writes the rows of model_categories, and the rows that put voices into those
 * categories. Both ways of reading a category start from the same SELECT, which joins the creator,
 * and then add their own WHERE clause. The writers bind their values to the statement in the order
 * of its question marks and don't report whether a row matched.
 */
#include "schema/database/mysql_queries/queries/model_categories/model_categories.h"

#include "schema/database/mysql_queries/conditions.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

// These record fields come from a column with another name or from the joined user.
// creator_user_token is read from the user's row, not from the category, so it is absent once that
// row is gone.
static constexpr RecordSource::Field fields[] = {
    {"category_token", "m.token"},
    {"creator_user_token", "creator.token"},
    {"creator_username", "creator.username"},
    {"creator_display_name", "creator.display_name"},
    {"creator_gravatar_hash", "creator.email_gravatar_hash"},
};
static constexpr RecordSource::Join joins[] = {
    {"creator", "users AS creator ON creator.token = m.creator_user_token"},
};

static std::string select_categories() { return select_records<ModelCategory>({"model_categories", fields, joins}); }

// The check of creator.token drops a category whose creator has no row in users. list_categories
// has no such check and returns it with empty creator fields.
Result<std::optional<ModelCategory>, DatabaseError> get_category_by_token(Transactor db, std::string_view token) {
  return log_failure(
      LogLevel::Warn, "category query error",
      db.fetch_optional<ModelCategory>(select_categories() + "WHERE m.token = ? AND creator.token IS NOT NULL", token));
}

// Include adds no condition, so rows in both states pass.
static void add(Conditions& conditions, ViewState view, std::string_view excluded, std::string_view ordinary) {
  if (view == ViewState::Exclude) conditions.add(ordinary);
  if (view == ViewState::Only) conditions.add(excluded);
}

Result<std::vector<ModelCategory>, DatabaseError> list_categories(Transactor db, const ModelCategoryFilter& filter) {
  // WHERE TRUE keeps the statement valid when no condition follows, as with both states set to
  // Include and no creator or model type.
  Conditions conditions{select_categories() + "WHERE TRUE", {}};
  conditions.add_equal("m.creator_user_token", filter.maybe_scope_creator_user_token);
  conditions.add_equal("m.model_type", filter.maybe_model_type);
  add(conditions, filter.deleted, "m.deleted_at IS NOT NULL", "m.deleted_at IS NULL");
  // IS NOT TRUE matches both FALSE (refused) and NULL (not yet reviewed). A comparison with FALSE
  // would lose the NULL rows.
  add(conditions, filter.unapproved, "m.is_mod_approved IS NOT TRUE", "m.is_mod_approved IS TRUE");
  return db.fetch_all<ModelCategory>(conditions.sql, std::move(conditions.values));
}

// UNION adds each category only once, so the recursion ends even if the parents form a cycle.
Result<bool, DatabaseError> is_category_below(Transactor db, std::string_view token, std::string_view other_token) {
  // Starts with the parent of the category, not with the category itself, so a category isn't
  // below itself unless there is a cycle. If a is in b and b is in c, the ancestors of a are b, c
  // and a final NULL, which joins to nothing and ends the climb. An unknown token has no ancestors
  // and gives false.
  return db.fetch_one<bool>(R"(
      WITH RECURSIVE ancestors AS (
        SELECT maybe_super_category_token AS token FROM model_categories WHERE token = ?
        UNION
        SELECT c.maybe_super_category_token FROM model_categories AS c JOIN ancestors ON c.token = ancestors.token
      )
      SELECT COUNT(*) > 0 FROM ancestors WHERE token = ?)",
                            token, other_token);
}

// Turns the database error into a text message, whereas the other functions here pass on the
// DatabaseError itself.
Result<void> create_category(Transactor db, const NewModelCategory& category) {
  auto inserted = db.insert("model_categories", category);
  if (!inserted) return fail("model category creation error: " + debug(inserted.error()));
  return {};
}

// Overwrites all the listed columns: an absent optional is stored as NULL rather than skipped, so
// callers must also fill in the values they want to keep. The version is counted up but not
// compared.
Result<void, DatabaseError> update_model_category(Transactor db, std::string_view token,
                                                  const ModelCategoryChange& change) {
  TRY(db.execute(R"(
      UPDATE model_categories
      SET
        name = ?,
        maybe_dropdown_name = ?,
        can_directly_have_models = ?,
        can_have_subcategories = ?,
        can_only_mods_apply = ?,
        maybe_super_category_token = ?,
        is_mod_approved = ?,
        maybe_mod_user_token = ?,
        maybe_mod_comments = ?,
        version = version + 1
      WHERE token = ?
      LIMIT 1)",
                 change.name, change.maybe_dropdown_name, change.can_directly_have_models,
                 change.can_have_subcategories, change.can_only_mods_apply, change.maybe_super_category_token,
                 change.is_mod_approved, change.maybe_mod_user_token, change.maybe_mod_comments, token));
  return {};
}

// Deleting a category again renews its timestamp. Restoring sets the column to NULL, which is what
// the list's conditions test.
Result<void, DatabaseError> toggle_model_category_soft_delete(Transactor db, std::string_view token, bool is_deleted) {
  TRY(db.execute("UPDATE model_categories SET deleted_at = IF(?, CURRENT_TIMESTAMP, NULL) WHERE token = ? LIMIT 1",
                 is_deleted, token));
  return {};
}

Result<void, DatabaseError> upsert_tts_category_assignment(Transactor db, const TtsCategoryAssignment& assignment) {
  // A column name can't be a bound parameter, so one of two fixed names is formatted in. Updating
  // an existing row needs a unique key that the model and category tokens run into. The update
  // leaves the other user column and ip_address_creation alone: if ann adds a voice and ben
  // removes it, the row names both.
  auto statement = fmt::format(R"(
      INSERT INTO tts_category_assignments
      SET
        model_token = ?,
        category_token = ?,
        {0} = ?,
        ip_address_creation = ?,
        ip_address_last_update = ?,
        deleted_at = IF(?, NULL, CURRENT_TIMESTAMP)
      ON DUPLICATE KEY UPDATE
        {0} = VALUES({0}),
        ip_address_last_update = VALUES(ip_address_last_update),
        deleted_at = VALUES(deleted_at))",
                               assignment.is_assigned ? "category_addition_user_token" : "category_removal_user_token");
  TRY(db.execute(statement, assignment.model_token, assignment.category_token, assignment.editor_user_token,
                 assignment.ip_address, assignment.ip_address, assignment.is_assigned));
  return {};
}

}  // namespace mysql_queries
