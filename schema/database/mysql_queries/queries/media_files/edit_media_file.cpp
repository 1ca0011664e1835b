/*
 * Edits rows of media_files by token. Simple edits pass a fragment of SET assignments and its
 * values to one helper, which builds the UPDATE. Deletions and restorations run that helper inside
 * a transaction, together with the tag counts and then the folder previews, so a failure in one
 * undoes the others. Replacing the contents has its own statement, which uses the age of the save
 * to decide whether it may overwrite the row.
 */
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"

#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/folders/folder_media_files.h"
#include "schema/database/mysql_queries/queries/tags/tags.h"

namespace mysql_queries {

// `changes` goes into the SQL text as it is, so pass only literals there and put data in `values`,
// one for each `?` and in the same order. The token is bound last because its placeholder follows
// the fragment: "maybe_title = ?" becomes "UPDATE media_files SET maybe_title = ? WHERE token = ?"
// with two bound values.
template <class... Values>
static Result<void, DatabaseError> update(Transactor db, const MediaFileToken& file, std::string_view changes,
                                          Values&&... values) {
  TRY(db.execute(fmt::format("UPDATE media_files SET {} WHERE token = ?", changes), std::forward<Values>(values)...,
                 file));
  return {};
}

Result<void, DatabaseError> rename_media_file(Transactor db, const MediaFileToken& file,
                                              const std::optional<std::string>& maybe_name) {
  return update(db, file, "maybe_title = ?", trim_or_empty(maybe_name));
}

// Doesn't look at the cover file itself. lookup_media_file_for_cover_check reads the columns that
// a caller needs to decide whether the cover is allowed.
Result<void, DatabaseError> set_media_file_cover_image(Transactor db, const MediaFileToken& file,
                                                       const std::optional<MediaFileToken>& maybe_cover_image) {
  return update(db, file, "maybe_cover_image_media_file_token = ?", maybe_cover_image);
}

Result<void, DatabaseError> update_media_file_animation_type(
    Transactor db, const MediaFileToken& file, std::optional<MediaFileAnimationType> maybe_animation_type) {
  return update(db, file, "maybe_animation_type = ?", maybe_animation_type);
}

Result<void, DatabaseError> update_media_file_engine_category(Transactor db, const MediaFileToken& file,
                                                              MediaFileEngineCategory engine_category) {
  return update(db, file, "maybe_engine_category = ?", engine_category);
}

// Writes the moderator column on every call, so a change by the owner clears a moderator stored
// earlier.
Result<void, DatabaseError> update_media_file_visibility(Transactor db, const MediaFileToken& file,
                                                         Visibility visibility,
                                                         const std::optional<UserToken>& maybe_moderator) {
  return update(db, file, "creator_set_visibility = ?, maybe_mod_user_token = ?", visibility, maybe_moderator);
}

// Takes a Transaction, not a Transactor, so the change only takes effect when the caller's
// transaction commits.
Result<void, DatabaseError> update_media_file_visibility_transactional(mysql::Transaction& transaction,
                                                                       const MediaFileToken& file,
                                                                       Visibility visibility) {
  return update(transaction, file, "creator_set_visibility = ?", visibility);
}

template <class... Values>
static Result<void, DatabaseError> update_deletion(const mysql::Pool& pool, const MediaFileToken& file,
                                                   std::string_view changes, const Values&... values) {
  return pool.transaction([&](mysql::Transaction& transaction) -> Result<void, DatabaseError> {
    // The UPDATE is handed over as a callback, so that the tag counting can work on both sides of
    // it. If either fails, TRY leaves before the previews are touched.
    TRY(change_and_count_tags(transaction, {file}, [&] { return update(transaction, file, changes, values...); }));
    // Must follow the UPDATE, because the previews depend on the new deletion state.
    return renew_folder_previews(transaction, file);
  });
}

Result<void, DatabaseError> delete_media_file_as_user(const mysql::Pool& pool, const MediaFileToken& file) {
  return update_deletion(pool, file, "user_deleted_at = NOW()");
}

// Clears only the owner's mark. If mod_deleted_at is set, the file stays deleted, since the
// queries for live files need both columns to be NULL.
Result<void, DatabaseError> undelete_media_file_as_user(const mysql::Pool& pool, const MediaFileToken& file) {
  return update_deletion(pool, file, "user_deleted_at = NULL");
}

Result<void, DatabaseError> delete_media_file_as_mod(const mysql::Pool& pool, const MediaFileToken& file,
                                                     const UserToken& moderator) {
  return update_deletion(pool, file, "mod_deleted_at = NOW(), maybe_mod_user_token = ?", moderator);
}

// Stores who restored the file in the column that held who deleted it. Visibility changes write
// the same column, so it tells only the latest of these actions.
Result<void, DatabaseError> undelete_media_file_as_mod(const mysql::Pool& pool, const MediaFileToken& file,
                                                       const UserToken& moderator) {
  return update_deletion(pool, file, "mod_deleted_at = NULL, maybe_mod_user_token = ?", moderator);
}

Result<std::optional<ReplaceableMediaFile>, DatabaseError> find_media_file_to_replace(Transactor db,
                                                                                      const MediaFileToken& file) {
  return db.fetch_optional<ReplaceableMediaFile>(R"(
      SELECT maybe_creator_user_token, maybe_creator_anonymous_visitor_token, media_type, maybe_project_type
      FROM media_files
      WHERE token = ? AND user_deleted_at IS NULL AND mod_deleted_at IS NULL)",
                                                 file);
}

// The clocks of our servers differ, so saves are ordered by the database's clock. If the stored time is in the future,
// that clock has been set back since, and the stored time is ignored.
Result<void, DatabaseError> updated_media_file_stored_cloud_contents(const mysql::Pool& pool,
                                                                     const MediaFileToken& file,
                                                                     const StoredContents& contents) {
  auto connection = TRY(pool.acquire());  // may take seconds, so acquire it before computing the save's age
  // Both times come from this server's clock, so its offset from the database's clock cancels out.
  // If the age is 2,500,000 and the database's clock says 12:00:10, the save is stored as begun at
  // 12:00:07.5.
  auto age = std::chrono::round<std::chrono::microseconds>(runtime::Clock::now() - contents.saved_at).count();
  Transactor db(connection);
  // The age is bound twice, for the new maybe_saved_at and for the comparison. With a save begun
  // at 12:00:07.5 and a database time of 12:00:10, a stored 12:00:05 is overwritten, while
  // 12:00:09 lies in the range and blocks the update. BETWEEN includes its ends, so an equal time
  // blocks it too.
  TRY(db.execute(R"(
      UPDATE media_files
      SET
        media_class = ?,
        media_type = COALESCE(?, media_type),
        maybe_project_type = ?,
        public_bucket_directory_hash = ?,
        maybe_public_bucket_prefix = ?,
        maybe_public_bucket_extension = ?,
        maybe_mime_type = ?,
        file_size_bytes = ?,
        maybe_measured_millis = ?,
        checksum_sha2 = ?,
        creator_ip_address = ?,
        maybe_saved_at = UTC_TIMESTAMP(6) - INTERVAL ? MICROSECOND
      WHERE token = ?
        AND (maybe_saved_at IS NULL
          OR maybe_saved_at NOT BETWEEN UTC_TIMESTAMP(6) - INTERVAL ? MICROSECOND AND UTC_TIMESTAMP(6)))",
                 contents.media_class, contents.maybe_media_type, contents.maybe_project_type,
                 contents.path.object_hash, contents.path.maybe_prefix, contents.path.maybe_suffix,
                 contents.maybe_mime_type, contents.file_size_bytes, contents.maybe_measured_millis,
                 contents.checksum_sha2, contents.creator_ip_address, age, file, age));
  return {};
}

}  // namespace mysql_queries
