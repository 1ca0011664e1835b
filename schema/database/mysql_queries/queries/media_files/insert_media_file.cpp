/*
 * Turns the caller's arguments into a row of media_files. Both generic overloads check the
 * required fields first, then let one function adjust the origin, take the creator's next numbers
 * and insert the row, all in one transaction. File uploads set their origin fields and then go
 * through the pool overload. Only errors from the writing step are labelled as database errors.
 */
#include "schema/database/mysql_queries/queries/media_files/insert_media_file.h"

#include "schema/database/mysql_queries/queries/generic_synthetic_ids/synthetic_ids.h"

namespace mysql_queries {

using bucket_paths::MediaFileBucketPath;

namespace {

// The inserted row: the generated token, the parts of the bucket path and the numbers, followed by
// the caller's arguments.
struct MediaFileRow {
  MediaFileToken token;
  std::string public_bucket_directory_hash;
  std::optional<std::string> maybe_public_bucket_prefix;
  std::optional<std::string> maybe_public_bucket_extension;
  std::optional<uint64_t> maybe_creator_file_synthetic_id;
  std::optional<uint64_t> maybe_creator_category_synthetic_id;
  InsertMediaFileGenericArgs file;
};

}  // namespace

// Reports only the first missing field. It runs before anything is written, so an incomplete call
// uses up no numbers.
static Result<void> check_required_fields(const InsertMediaFileGenericArgs& file) {
  auto missing = [](const char* what) { return fail(fmt::format("Missing required field: {} is required", what)); };
  if (!file.media_type) return missing("Media file type");
  if (!file.checksum_sha2) return missing("Checksum SHA2");
  if (!file.origin_category) return missing("Origin category");
  return {};
}

static Result<InsertedMediaFile> write_row(mysql::Transaction& transaction, const MediaFileBucketPath& path,
                                           InsertMediaFileGenericArgs file, std::optional<IdCategory> numbered_as) {
  // A provider overrides what the caller said about the origin. An upload with a third-party
  // provider is stored with is_user_upload false and the category InferenceThirdParty; with the
  // provider excluded below, it keeps its category.
  if (file.maybe_generation_provider) {
    file.is_user_upload = false;
    if (file.maybe_generation_provider != GenerationProvider::Zentile)
      file.origin_category = MediaFileOriginCategory::InferenceThirdParty;
  }
  MediaFileRow row{MediaFileToken::generate(), path.object_hash, path.maybe_prefix, path.maybe_suffix};
  // The counters are incremented in the same transaction as the insert, so a rollback also takes
  // back the numbers.
  if (const auto& user = file.maybe_creator_user_token; user && numbered_as) {
    row.maybe_creator_file_synthetic_id =
        TRY(transactional_increment_generic_synthetic_id(transaction, *user, IdCategory::MediaFile));
    row.maybe_creator_category_synthetic_id =
        TRY(transactional_increment_generic_synthetic_id(transaction, *user, *numbered_as));
  }
  // `user` refers into `file`, so the move has to wait until both numbers are taken.
  row.file = std::move(file);
  uint64_t id = TRY(Transactor(transaction).insert("media_files", row)).last_insert_id;
  return InsertedMediaFile{std::move(row.token), id};
}

static Result<InsertedMediaFile> blaming_the_database(Result<InsertedMediaFile> written) {
  if (written) return written;
  return fail("Probably database error: " + written.error().debug());
}

Result<InsertedMediaFile> insert_media_file_generic(mysql::Transaction& transaction, const MediaFileBucketPath& path,
                                                    InsertMediaFileGenericArgs file,
                                                    std::optional<IdCategory> numbered_as) {
  TRY(check_required_fields(file));
  return blaming_the_database(write_row(transaction, path, std::move(file), numbered_as));
}

Result<InsertedMediaFile> insert_media_file_generic(const mysql::Pool& pool, const MediaFileBucketPath& path,
                                                    InsertMediaFileGenericArgs file,
                                                    std::optional<IdCategory> numbered_as) {
  TRY(check_required_fields(file));
  // `file` is copied into write_row, not moved, so running the callback again would still find the
  // arguments intact.
  return blaming_the_database(pool.transaction(
      [&](mysql::Transaction& transaction) { return write_row(transaction, path, file, numbered_as); }));
}

static MediaFileOriginCategory origin_category_of(FileUploadOrigin origin) {
  // There is no default case, so compilers can warn when a new origin is not handled.
  switch (origin) {
    case FileUploadOrigin::Inference3rd: return MediaFileOriginCategory::InferenceThirdParty;
    case FileUploadOrigin::DeviceApi: return MediaFileOriginCategory::DeviceApi;
    case FileUploadOrigin::Studio: return MediaFileOriginCategory::Studio;
    case FileUploadOrigin::Upload:
    case FileUploadOrigin::OtherUpload: break;
  }
  return MediaFileOriginCategory::Upload;
}

Result<InsertedMediaFile> insert_media_file_from_file_upload(const mysql::Pool& pool, const MediaFileBucketPath& path,
                                                             FileUploadOrigin upload_origin,
                                                             InsertMediaFileGenericArgs file) {
  // Replaces any category that the caller has set, so the required-field check can't fail on it.
  file.origin_category = origin_category_of(upload_origin);
  file.is_user_upload = true;
  // write_row clears is_user_upload for such a file but leaves this flag alone, so it has to be
  // cleared here.
  if (file.maybe_generation_provider) file.is_intermediate_system_file = false;
  return insert_media_file_generic(pool, path, std::move(file));
}

}  // namespace mysql_queries
