#pragma once
// The client for ordinary storage: one bucket of the object store that all programs use.
#include "lib/s3/s3.h"

class LegacyBucketClient {
 public:
  static Result<LegacyBucketClient> create(std::string access_key, std::string secret_key, std::string region_name,
                                           std::string bucket_name, std::string endpoint_url,
                                           std::optional<std::string> root_path,
                                           std::chrono::milliseconds request_timeout);

  std::string bucket_name() const { return bucket_.name; }
  // Returns the key under which an upload is stored: the root path, a slash and the name. Slashes that these two
  // contain already are not removed.
  std::string get_rooted_object_name(std::string_view object_name) const;

  // Each upload fails if the store doesn't respond with a success. Files are streamed from disk.
  Result<void> upload_file_with_content_type(std::string_view object_name, std::string bytes,
                                             std::string_view content_type) const;
  Result<void> upload_filename_with_content_type(std::string_view object_name, const std::filesystem::path& file,
                                                 std::string_view content_type) const;
  // These two use the content type "application/octet-stream".
  Result<void> upload_file(std::string_view object_name, std::string bytes) const;
  Result<void> upload_filename(std::string_view object_name, const std::filesystem::path& file) const;

  // Unlike the uploads, this doesn't add the root path to the object's name. If the download fails, no file is left
  // behind.
  Result<void> download_file_to_disk(std::string_view object_name, const std::filesystem::path& file) const;

 private:
  Result<void> upload(std::string_view object_name, s3::Contents contents, std::string_view content_type) const;
  Result<void> upload_without_type(std::string_view object_name, s3::Contents contents) const;

  s3::Bucket bucket_;
  std::optional<std::string> root_path_;
};
