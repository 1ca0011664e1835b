#pragma once
// One bucket of the object store, as every program configures it at its start.
#include "lib/s3/s3.h"

class LegacyBucketClient {
 public:
  static Result<LegacyBucketClient> create(std::string access_key, std::string secret_key, std::string region_name,
                                           std::string bucket_name, std::string endpoint_url,
                                           std::optional<std::string> root_path,
                                           std::chrono::milliseconds request_timeout);

  std::string bucket_name() const { return bucket_.name; }
  // Uploads go below the root path; it and the name are joined by a slash, whatever slashes they have themselves.
  std::string get_rooted_object_name(std::string_view object_name) const;

  // An answer of the store other than a success is an error. Files are sent from the disk as they are read.
  Result<void> upload_file_with_content_type(std::string_view object_name, std::string bytes,
                                             std::string_view content_type) const;
  Result<void> upload_filename_with_content_type(std::string_view object_name, const std::filesystem::path& file,
                                                 std::string_view content_type) const;
  // Without a content type of its own: "application/octet-stream".
  Result<void> upload_file(std::string_view object_name, std::string bytes) const;
  Result<void> upload_filename(std::string_view object_name, const std::filesystem::path& file) const;

  // The object's name is taken as it is, without the root path. After a failure there is no file.
  Result<void> download_file_to_disk(std::string_view object_name, const std::filesystem::path& file) const;

 private:
  Result<void> upload(std::string_view object_name, s3::Contents contents, std::string_view content_type) const;
  Result<void> upload_without_type(std::string_view object_name, s3::Contents contents) const;

  s3::Bucket bucket_;
  std::optional<std::string> root_path_;
};
