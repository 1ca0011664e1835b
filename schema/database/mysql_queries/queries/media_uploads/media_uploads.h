/*
 * Declares what goes into an upload's row and what comes out of it. A caller fills
 * InsertMediaUploadArgs and gets back the new token and id; later reads return the smaller
 * MediaUploadRecord, found by the caller's uuid or listed by user and type.
 */
#pragma once
// The older table for uploads. Newer uploads are media files.
#include "lib/mysql/mysql.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// Callers may fill this with designated initializers, as the test does. C++ requires those in
// declaration order, so moving a field can break such callers.
struct InsertMediaUploadArgs {
  // Chosen by the caller and unique in the table: a second insert with the same value fails with a
  // duplicate key error. The first upload can then be fetched with get_media_upload_by_uuid,
  // unless it was deleted.
  std::string uuid_idempotency_token;
  MediaUploadType media_type;
  MediaUploadSource media_source;
  std::optional<std::string> maybe_original_filename;
  uint64_t original_file_size_bytes;
  // Stays 0 unless the caller sets it, and is stored as 0 rather than NULL.
  uint64_t original_duration_millis = 0;
  std::optional<std::string> maybe_original_mime_type;
  std::optional<std::string> maybe_original_audio_encoding;
  std::optional<std::string> maybe_original_video_encoding;
  std::optional<uint64_t> maybe_original_frame_width;
  std::optional<uint64_t> maybe_original_frame_height;
  std::string checksum_sha2;
  std::optional<UserToken> maybe_creator_user_token;  // if set, the upload gets the user's next number
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address;
  Visibility creator_set_visibility;
};
struct InsertedMediaUpload {
  MediaUploadToken token;
  uint64_t id;
};
// Only the object_hash of the path is stored, as the upload's public bucket directory. The token
// is generated inside, so callers learn it from the result.
Result<InsertedMediaUpload, DatabaseError> insert_media_upload(const mysql::Pool& pool,
                                                               const bucket_paths::MediaUploadOriginalFilePath& path,
                                                               const InsertMediaUploadArgs& upload);

struct MediaUploadRecord {
  MediaUploadToken token;
  MediaUploadType media_type;
  std::optional<std::string> maybe_original_filename;
  int64_t original_file_size_bytes;
  int64_t original_duration_millis;
  Visibility creator_set_visibility;
  DateTime created_at;
  DateTime updated_at;
};
// These functions don't return deleted uploads.
Result<std::optional<MediaUploadRecord>, DatabaseError> get_media_upload_by_uuid(
    Transactor db, std::string_view uuid_idempotency_token);
// Returns up to 25 uploads, newest first.
Result<std::vector<MediaUploadRecord>, DatabaseError> reverse_list_user_media_uploads_of_type(Transactor db,
                                                                                              const UserToken& user,
                                                                                              MediaUploadType type);

}  // namespace mysql_queries
