#pragma once
// A client for a bucket that a program can run without. Its settings may be missing.
#include "lib/s3/s3.h"

struct BucketClientError {
  enum class Kind : uint8_t { S3Error, IoError, ClientBuilderSetupError, UploadFailed } kind;
  std::string message;
  int status_code = 0;  // only for UploadFailed
  std::string display() const;
};

class BucketClient {
 public:
  // The default content type is "application/octet-stream".
  Result<void, BucketClientError> upload_file_bytes(std::string_view object_path, s3::Contents contents,
                                                    std::optional<std::string> content_type) const;

 private:
  friend struct BucketClientBuilder;
  explicit BucketClient(s3::Bucket bucket) : bucket_(std::move(bucket)) {}
  s3::Bucket bucket_;
};

struct BucketClientBuilder {
  std::optional<std::string> access_key, secret_key, region_name, bucket_name;
  std::optional<std::string> endpoint = {};  // if absent, the region is one of Amazon's
  std::optional<std::chrono::milliseconds> request_timeout = {};

  Result<BucketClient, BucketClientError> build() &&;
};

// An object's key, which is its path without leading slashes.
struct ObjectName {
  std::string text;
  explicit ObjectName(std::string_view path) : text(path.substr(std::min(path.find_first_not_of('/'), path.size()))) {}
};
