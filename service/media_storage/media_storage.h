#pragma once
// Stores a file in the library: measures it, uploads it to the public bucket under a new path, and inserts its row into
// media_files. Results and uploads both use this.
//
//   auto token = TRY(store_media_file(mysql, bucket, {.file = file, .extension = ".mp4", .measures = Measures::Video,
//                                                     .row = {.media_type = MediaFileType::Mp4, ...}}));
#include "api_clients/cloud_storage/legacy_bucket_client.h"
#include "schema/database/mysql_queries/queries/media_files/insert_media_file.h"

enum class Measures : uint8_t {
  None,
  Image,  // width and height; damaged images are rejected
  Video,  // width, height and duration, unless the row has them already or they can't be read
};

// A second file that is stored next to the first one, under the same hash but without a row. If this fails, the failure
// is only logged.
struct CompanionFile {
  std::filesystem::path file;
  std::string suffix;  // ".zip"
  std::string mime_type;
};

struct MediaFileToStore {
  std::filesystem::path file;
  std::string_view label = "media";  // in messages: "Failed to upload video to bucket: ..."
  std::string prefix = "zentile_";   // begins the object's name
  std::string extension;             // with its period, or empty
  Measures measures = Measures::None;
  std::optional<uint64_t> duration_unless_measured = {};  // in milliseconds
  bool with_thumbnails = false;                           // for videos
  // Everything that can't be determined from the file itself. The object's content type is the MIME type of this row.
  mysql_queries::InsertMediaFileGenericArgs row;
  // The category in which the creator's files are numbered. Without one, this file gets no numbers.
  std::optional<IdCategory> numbered_as = IdCategory::FileUpload;
  std::optional<mysql_queries::FileUploadOrigin> uploaded_from = {};  // if set, the file is inserted as an upload
  std::optional<CompanionFile> companion = {};
  // Logged before the upload, followed by the file's path. Operators search the log for " bucket path: ", as
  // docs/operations.md explains.
  std::string upload_line = "Uploading media to bucket path";
};

struct MediaStorageError {
  enum class Step : uint8_t { Hash, Measure, Upload, Insert } step;
  std::string message;
  Error cause;
  std::string display() const { return message; }
};

// If this fails, an object without a row may be left in the bucket.
Result<MediaFileToken, MediaStorageError> store_media_file(const mysql::Pool& mysql, const LegacyBucketClient& bucket,
                                                           MediaFileToStore file);

// The steps of store_media_file(). Use them to insert the row together with other changes, or to replace an older file.
struct StoredObject {
  bucket_paths::MediaFileBucketPath path;
  mysql_queries::InsertMediaFileGenericArgs row;  // now including the size, the checksum and the measurements
};
Result<StoredObject, MediaStorageError> store_object(const LegacyBucketClient& bucket, const MediaFileToStore& file);
// Requests thumbnails in the background. Failures are only logged.
void request_thumbnails(const LegacyBucketClient& bucket, const StoredObject& video, const MediaFileToken& token);
