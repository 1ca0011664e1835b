#pragma once
// Finds media files by their tokens. The batch functions return each file once, in no particular order, and skip those
// that don't exist.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"

namespace mysql_queries {

Result<std::optional<MediaFile>, DatabaseError> get_media_file(Transactor db, const MediaFileToken& token,
                                                               bool can_see_deleted);
Result<std::vector<MediaFile>, DatabaseError> batch_get_media_files(Transactor db,
                                                                    const std::vector<MediaFileToken>& tokens,
                                                                    bool can_see_deleted);
// Returns shorter records.
Result<std::vector<MediaFileListItem>, DatabaseError> batch_get_media_files_by_tokens(
    Transactor db, const std::vector<MediaFileToken>& tokens, bool can_see_deleted);

// Returns those of the files that are deleted, and those that are private unless the viewer can see them.
Result<std::vector<MediaFileToken>, DatabaseError> filter_private_or_deleted_media_files(
    Transactor db, const std::vector<MediaFileToken>& tokens, bool can_see_private);

struct MediaFileThumbnailRow {
  MediaFileToken token;
  MediaFileClass media_class;  // Image if the stored one is unknown; the same applies to the type
  MediaFileType media_type;
  MediaFileLocation location;
  uint64_t file_size_bytes;
  DateTime created_at;
};
Result<std::vector<MediaFileThumbnailRow>, DatabaseError> batch_get_media_file_thumbnails_by_tokens(
    Transactor db, const std::vector<MediaFileToken>& tokens);

// Who created a file. Both are absent for an anonymous caller without a visitor cookie.
struct MediaFileCreatorTokens {
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;  // also set for users
};
struct PrivateOrDeletedFile {
  MediaFileToken token;
  MediaFileCreatorTokens creator;
};
// Returns those of the files that are private or deleted, and the copies of private or deleted scenes.
Result<std::vector<PrivateOrDeletedFile>, DatabaseError> find_private_or_deleted_files(
    Transactor db, const std::vector<MediaFileToken>& tokens);
// Returns who created the batch's oldest file, even if it is deleted now. Returns nullopt for a new batch.
Result<std::optional<MediaFileCreatorTokens>, DatabaseError> find_creator_of_batch(Transactor db,
                                                                                   const BatchGenerationToken& batch);

// The columns that decide whether a file may be a cover image, or have one.
struct MediaFileForCoverCheck {
  std::optional<UserToken> maybe_creator_user_token;
  MediaFileClass media_class;
  MediaFileType media_type;
  std::optional<MediaFileToken> maybe_cover_image_media_file_token;
};
Result<std::optional<MediaFileForCoverCheck>, DatabaseError> lookup_media_file_for_cover_check(
    Transactor db, const MediaFileToken& token);

}  // namespace mysql_queries
