#pragma once
// The one road by which files come into the library, whoever made them: measured, put into the public bucket under a
// new path, entered in media_files.
//
//   auto token = TRY(store_media_file(mysql, bucket, {.file = file, .extension = ".mp4", .measures = Measures::Video,
//                                                     .row = {.media_type = MediaFileType::Mp4, ...}}));
#include "api_clients/cloud_storage/legacy_bucket_client.h"
#include "schema/database/mysql_queries/queries/media_files/insert_media_file.h"

enum class Measures : uint8_t {
  None,
  Image,  // the size; a damaged image isn't stored
  Video,  // size and duration, as far as the row lacks them and they can be read
};

// Lies beside a stored file under the same hash, without a row of its own. Nobody waits for it: a failure is only
// logged.
struct CompanionFile {
  std::filesystem::path file;
  std::string suffix;  // "_original.mov"
  std::string mime_type;
};

struct MediaFileToStore {
  std::filesystem::path file;
  std::string_view label = "media";  // in messages: "Failed to upload video to bucket: ..."
  std::string prefix = "zentile_";   // of the object's name
  std::string extension;             // with its period, or empty
  Measures measures = Measures::None;
  std::optional<uint64_t> duration_unless_measured = {};  // in milliseconds
  bool with_thumbnails = false;                           // for videos
  // All that the file itself doesn't tell. The object's content type is its MIME type.
  mysql_queries::InsertMediaFileGenericArgs row;
  std::optional<IdCategory> numbered_as = IdCategory::FileUpload;
  std::optional<mysql_queries::FileUploadOrigin> uploaded_from = {};  // entered as an upload then
  std::optional<CompanionFile> companion = {};
  std::string upload_line = "Uploading media to bucket path";  // in the log
};

struct MediaStorageError {
  enum class Step : uint8_t { Hash, Measure, Upload, Insert } step;
  std::string message;
  Error cause;
  std::string display() const { return message; }
};

// What is undone by nobody: after a failure there may be an object without a row.
Result<MediaFileToken, MediaStorageError> store_media_file(const mysql::Pool& mysql, const LegacyBucketClient& bucket,
                                                           MediaFileToStore file);

// The same in steps, for who enters the file together with other changes or in place of an older one.
struct StoredObject {
  bucket_paths::MediaFileBucketPath path;
  mysql_queries::InsertMediaFileGenericArgs row;  // now with size, checksum and measures
};
Result<StoredObject, MediaStorageError> store_object(const LegacyBucketClient& bucket, const MediaFileToStore& file);
// Nobody waits for them, and failures are only logged.
void request_thumbnails(const LegacyBucketClient& bucket, const StoredObject& video, const MediaFileToken& token);
