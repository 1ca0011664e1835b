/*
 * Changes rows of tts_models for their creator or for a moderator. The edits of details all go
 * through one function, which builds its statement from the fields of the record it is given and
 * raises the row's version. Deleting and restoring have statements of their own and leave the
 * version as it is. No function here checks whether the caller may make the change or reports
 * whether a row had the token, so callers have to find that out first.
 */
#include "schema/database/mysql_queries/queries/tts/tts_models.h"

namespace mysql_queries {

// An absent value leaves these columns as they are, while in other columns it overwrites the old
// value with NULL. The names must equal those of the record's fields, or the exception doesn't
// apply.
static constexpr auto kept_when_absent =
    words("maybe_default_pretrained_vocoder", "title", "description_markdown", "description_rendered_html");

// Updates the columns that are named like the record's fields.
static Result<void, DatabaseError> update(Transactor db, std::string_view token, const reflect::Type& record,
                                          const void* details, std::string_view editor_column,
                                          std::string_view editor) {
  std::string columns;
  mysql::Parameters values;
  // Columns and values are collected in the same pass, so that each placeholder meets its own
  // value.
  for (const reflect::Field& field : record.fields) {
    bool is_kept = std::ranges::count(kept_when_absent, field.name) > 0;
    // For title this adds "title = COALESCE(?, title), ". The comma at the end is needed, because
    // the editor's column always follows.
    columns += fmt::format("{} = {}, ", field.name, is_kept ? fmt::format("COALESCE(?, {})", field.name) : "?");
    // Reads the field through an untyped pointer, so `details` must point to an object of exactly
    // the type that `record` describes.
    values.push_back(mysql::Parameter::of(field.type(), static_cast<const char*>(details) + field.offset));
  }
  // These fill the last two placeholders, so the editor must come before the token.
  values.insert(values.end(), {editor, token});
  TRY(db.execute(fmt::format("UPDATE tts_models SET {}{} = ?, version = version + 1 WHERE token = ? LIMIT 1", columns,
                             editor_column),
                 std::move(values)));
  return {};
}

Result<void, DatabaseError> edit_tts_model_details(Transactor db, std::string_view token,
                                                   const TtsModelDetails& details, std::string_view ip_address) {
  return update(db, token, reflect::type_of<TtsModelDetails>(), &details, "creator_ip_address_last_update", ip_address);
}

Result<void, DatabaseError> edit_tts_model_details_as_mod(Transactor db, std::string_view token,
                                                          const TtsModelDetails& details, const UserToken& moderator) {
  return update(db, token, reflect::type_of<TtsModelDetails>(), &details, "maybe_mod_user_token", moderator.text);
}

Result<void, DatabaseError> edit_tts_model_moderator_details(Transactor db, std::string_view token,
                                                             const TtsModelModeratorDetails& details,
                                                             const UserToken& moderator) {
  return update(db, token, reflect::type_of<TtsModelModeratorDetails>(), &details, "maybe_mod_user_token",
                moderator.text);
}

// Restoring sets the column to NULL. A model that staff deleted stays deleted, because that mark
// has its own column.
Result<void, DatabaseError> set_tts_model_deleted_as_user(Transactor db, std::string_view token, bool is_deleted,
                                                          std::string_view ip_address) {
  TRY(db.execute(R"(
      UPDATE tts_models SET user_deleted_at = IF(?, NOW(), NULL), creator_ip_address_last_update = ?
      WHERE token = ? LIMIT 1)",
                 is_deleted, ip_address, token));
  return {};
}

Result<void, DatabaseError> set_tts_model_deleted_as_mod(Transactor db, std::string_view token, bool is_deleted,
                                                         const UserToken& moderator) {
  TRY(db.execute(
      "UPDATE tts_models SET mod_deleted_at = IF(?, NOW(), NULL), maybe_mod_user_token = ? WHERE token = ? LIMIT 1",
      is_deleted, moderator, token));
  return {};
}

}  // namespace mysql_queries
