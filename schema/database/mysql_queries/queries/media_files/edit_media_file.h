#pragma once
// Changes to single columns of a media file. Whether somebody may make them is the caller's affair; a token that no
// file has changes nothing, and is no error.
#include "lib/mysql/mysql.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// Trimmed; without a name that leaves the file without a title.
Result<void, DatabaseError> rename_media_file(Transactor db, const MediaFileToken& file,
                                              const std::optional<std::string>& maybe_name);
Result<void, DatabaseError> set_media_file_cover_image(Transactor db, const MediaFileToken& file,
                                                       const std::optional<MediaFileToken>& maybe_cover_image);
Result<void, DatabaseError> update_media_file_animation_type(
    Transactor db, const MediaFileToken& file, std::optional<MediaFileAnimationType> maybe_animation_type);
Result<void, DatabaseError> update_media_file_engine_category(Transactor db, const MediaFileToken& file,
                                                              MediaFileEngineCategory engine_category);

// Also notes the moderator who changed it, or that its owner did.
Result<void, DatabaseError> update_media_file_visibility(Transactor db, const MediaFileToken& file,
                                                         Visibility visibility,
                                                         const std::optional<UserToken>& maybe_moderator);
// Leaves that note alone.
Result<void, DatabaseError> update_media_file_visibility_transactional(mysql::Transaction& transaction,
                                                                       const MediaFileToken& file,
                                                                       Visibility visibility);

// The owner's deletion and the moderators' are independent of each other. Each of these functions also updates the use
// counts of the file's tags and the previews of the folders that contain it.
Result<void, DatabaseError> delete_media_file_as_user(const mysql::Pool& pool, const MediaFileToken& file);
Result<void, DatabaseError> undelete_media_file_as_user(const mysql::Pool& pool, const MediaFileToken& file);
Result<void, DatabaseError> delete_media_file_as_mod(const mysql::Pool& pool, const MediaFileToken& file,
                                                     const UserToken& moderator);
Result<void, DatabaseError> undelete_media_file_as_mod(const mysql::Pool& pool, const MediaFileToken& file,
                                                       const UserToken& moderator);

// Whose file it is and of what kind: to be checked before its contents are replaced. None when it is deleted.
struct ReplaceableMediaFile {
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  reflect::IfReadable<MediaFileType> media_type;
  std::optional<MediaFileProjectType> maybe_project_type;
};
Result<std::optional<ReplaceableMediaFile>, DatabaseError> find_media_file_to_replace(Transactor db,
                                                                                      const MediaFileToken& file);

// New contents, stored under a new path.
struct StoredContents {
  MediaFileClass media_class;
  std::optional<MediaFileProjectType> maybe_project_type;
  bucket_paths::MediaFileBucketPath path;
  std::optional<std::string> maybe_mime_type;
  uint64_t file_size_bytes;
  std::optional<uint64_t> maybe_measured_millis;  // when it is a film
  std::string checksum_sha2;
  std::string creator_ip_address;
  runtime::Clock::time_point saved_at;                 // when the save began
  std::optional<MediaFileType> maybe_media_type = {};  // without one the file keeps its own
};
// Changes nothing where a save that began later is stored already.
Result<void, DatabaseError> updated_media_file_stored_cloud_contents(const mysql::Pool& pool,
                                                                     const MediaFileToken& file,
                                                                     const StoredContents& contents);

}  // namespace mysql_queries
