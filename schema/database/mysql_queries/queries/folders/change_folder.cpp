/*
 * Creates, edits and soft-deletes folders, one statement per call. The edits go through one helper
 * whose WHERE clause limits them to folders that the owner has and that aren't deleted. A call
 * that matches no folder still succeeds, so callers can't tell from the result whether anything
 * changed.
 */
#include "schema/database/mysql_queries/queries/folders/folders.h"

namespace mysql_queries {

namespace {

// Flattening puts the fields of NewFolder beside the token as columns of the same row. The token
// is generated here, so insert_folder can return it without reading the row back.
struct FolderInsertRow {
  FolderToken token = FolderToken::generate();
  reflect::Flattened<NewFolder> folder;
};

}  // namespace

Result<FolderToken, DatabaseError> insert_folder(Transactor db, const NewFolder& folder) {
  FolderInsertRow row{.folder = folder};
  TRY(db.insert("folders", row));
  return row.token;
}

static Result<void, DatabaseError> update_folder(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                 std::string_view column, const mysql::Parameter& value) {
  // A placeholder can stand for a value but not for a column name, so the name is formatted into
  // the text. Pass only column names fixed in the code. The arguments follow the order of the
  // placeholders: value, folder, owner.
  TRY(db.execute(
      fmt::format("UPDATE folders SET {} = ? WHERE token = ? AND owner_user_token = ? AND maybe_deleted_at IS NULL",
                  column),
      value, folder, owner));
  return {};
}

Result<void, DatabaseError> update_folder_name(Transactor db, const FolderToken& folder, const UserToken& owner,
                                               std::string_view name) {
  return update_folder(db, folder, owner, "name", name);
}

Result<void, DatabaseError> update_folder_has_star(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                   bool has_star) {
  return update_folder(db, folder, owner, "has_star", has_star);
}

Result<void, DatabaseError> update_folder_color_code(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                     const std::optional<std::string>& maybe_color_code) {
  return update_folder(db, folder, owner, "maybe_color_code", maybe_color_code);
}

Result<void, DatabaseError> update_folder_cover_image(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                      const std::optional<MediaFileToken>& maybe_cover_image) {
  return update_folder(db, folder, owner, "maybe_cover_image_custom_media_token", maybe_cover_image);
}

// The row stays, so subfolders keep their parent token and can be recognized as orphaned. Deleting
// again matches nothing and keeps the first deletion time.
Result<void, DatabaseError> soft_delete_folder(Transactor db, const FolderToken& folder, const UserToken& owner) {
  TRY(db.execute(R"(
      UPDATE folders
      SET maybe_deleted_at = NOW()
      WHERE token = ? AND owner_user_token = ? AND maybe_deleted_at IS NULL)",
                 folder, owner));
  return {};
}

}  // namespace mysql_queries
