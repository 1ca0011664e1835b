#pragma once
// Changes media files. The caller checks whether the user may do that. If the file doesn't exist, these functions do
// nothing and return no error.
#include "lib/mysql/mysql.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// Trims the name. If it is absent or nothing is left of it, removes the file's title.
Result<void, DatabaseError> rename_media_file(Transactor db, const MediaFileToken& file,
                                              const std::optional<std::string>& maybe_name);
Result<void, DatabaseError> set_media_file_cover_image(Transactor db, const MediaFileToken& file,
                                                       const std::optional<MediaFileToken>& maybe_cover_image);
Result<void, DatabaseError> update_media_file_animation_type(
    Transactor db, const MediaFileToken& file, std::optional<MediaFileAnimationType> maybe_animation_type);
Result<void, DatabaseError> update_media_file_engine_category(Transactor db, const MediaFileToken& file,
                                                              MediaFileEngineCategory engine_category);

// Also stores which moderator made the change, or that it was the owner.
Result<void, DatabaseError> update_media_file_visibility(Transactor db, const MediaFileToken& file,
                                                         Visibility visibility,
                                                         const std::optional<UserToken>& maybe_moderator);
// Doesn't change the stored moderator.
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

// The owner and the type of a file. The caller checks them before replacing the file's contents.
struct ReplaceableMediaFile {
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  reflect::IfReadable<MediaFileType> media_type;
  std::optional<MediaFileProjectType> maybe_project_type;
};
// Returns nullopt if the file doesn't exist or is deleted.
Result<std::optional<ReplaceableMediaFile>, DatabaseError> find_media_file_to_replace(Transactor db,
                                                                                      const MediaFileToken& file);

// New contents of a file, which are already stored under a new path.
struct StoredContents {
  MediaFileClass media_class;
  std::optional<MediaFileProjectType> maybe_project_type;
  bucket_paths::MediaFileBucketPath path;
  std::optional<std::string> maybe_mime_type;
  uint64_t file_size_bytes;
  std::optional<uint64_t> maybe_measured_millis;  // the length of a video
  std::string checksum_sha2;
  std::string creator_ip_address;
  runtime::Clock::time_point saved_at;                 // when the save began
  std::optional<MediaFileType> maybe_media_type = {};  // if absent, the file keeps its type
};
// Replaces the file's contents. Does nothing if a save that began later has already been stored.
Result<void, DatabaseError> updated_media_file_stored_cloud_contents(const mysql::Pool& pool,
                                                                     const MediaFileToken& file,
                                                                     const StoredContents& contents);

}  // namespace mysql_queries
