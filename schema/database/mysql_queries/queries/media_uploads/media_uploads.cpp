/*
 * Stores uploads in media_uploads and reads them back. An insert takes the user's next number and
 * writes the row in one transaction, so the two succeed or fail together. Both lookups extend the
 * same SELECT, which leaves out deleted uploads, and log a database error before returning it.
 */
#include "schema/database/mysql_queries/queries/media_uploads/media_uploads.h"

#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_synthetic_ids/synthetic_ids.h"

namespace mysql_queries {

namespace {

// The values for one new row: the three made during the insert, and the caller's own in upload.
struct MediaUploadRow {
  MediaUploadToken token;
  std::string public_bucket_directory_hash;
  // Stays empty for an upload without a user, as numbers are counted per user.
  std::optional<uint64_t> maybe_creator_synthetic_id;
  InsertMediaUploadArgs upload;
};

}  // namespace

Result<InsertedMediaUpload, DatabaseError> insert_media_upload(const mysql::Pool& pool,
                                                               const bucket_paths::MediaUploadOriginalFilePath& path,
                                                               const InsertMediaUploadArgs& upload) {
  // An error returned from this lambda, by either TRY, ends the transaction without a commit. The
  // increment is then undone too, and the user's next upload gets that number.
  return pool.transaction([&](mysql::Transaction& transaction) -> Result<InsertedMediaUpload, DatabaseError> {
    MediaUploadRow row{MediaUploadToken::generate(), path.object_hash, std::nullopt, upload};
    if (upload.maybe_creator_user_token)
      row.maybe_creator_synthetic_id =
          TRY(increment_media_upload_synthetic_id(transaction, *upload.maybe_creator_user_token));
    // A repeated uuid_idempotency_token fails here, after the number was already taken.
    uint64_t id = TRY(Transactor(transaction).insert("media_uploads", row)).last_insert_id;
    return InsertedMediaUpload{std::move(row.token), id};
  });
}

// Ends inside the WHERE clause, so callers must continue with AND. An OR added without parentheses
// would let deleted uploads through. The columns match the fields of MediaUploadRecord.
static constexpr std::string_view select_live_uploads = R"(
    SELECT
      token,
      media_type,
      maybe_original_filename,
      original_file_size_bytes,
      original_duration_millis,
      creator_set_visibility,
      created_at,
      updated_at
    FROM media_uploads
    WHERE user_deleted_at IS NULL AND mod_deleted_at IS NULL)";

Result<std::optional<MediaUploadRecord>, DatabaseError> get_media_upload_by_uuid(
    Transactor db, std::string_view uuid_idempotency_token) {
  // No match is not an error: the result is then an empty optional, and the same goes for a
  // deleted upload.
  auto upload = db.fetch_optional<MediaUploadRecord>(
      fmt::format("{} AND uuid_idempotency_token = ?", select_live_uploads), uuid_idempotency_token);
  return log_failure(LogLevel::Error, "error with query", std::move(upload));
}

Result<std::vector<MediaUploadRecord>, DatabaseError> reverse_list_user_media_uploads_of_type(Transactor db,
                                                                                              const UserToken& user,
                                                                                              MediaUploadType type) {
  // Sorts by id rather than created_at, so uploads made within the same second still have a fixed
  // order.
  auto uploads = db.fetch_all<MediaUploadRecord>(
      fmt::format("{} AND maybe_creator_user_token = ? AND media_type = ? ORDER BY id DESC LIMIT 25",
                  select_live_uploads),
      user, type);
  return log_failure(LogLevel::Error, "list media uploads db error", std::move(uploads));
}

}  // namespace mysql_queries
