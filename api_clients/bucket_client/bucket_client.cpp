/*
 * Builds a bucket client from settings that may be missing, and uploads objects with it. The
 * builder reports the first missing setting, then either has s3::configure check a given endpoint
 * or derives Amazon's from the region. Uploads separate three failures: a local file, the
 * transfer, and a response that isn't a success.
 */
#include "api_clients/bucket_client/bucket_client.h"

#include "lib/reflect/words.h"

using Kind = BucketClientError::Kind;

std::string BucketClientError::display() const {
  switch (kind) {
    case Kind::S3Error: return "S3 error: " + message;
    case Kind::IoError: return "I/O error: " + message;
    case Kind::ClientBuilderSetupError: return "bucket client setup error: " + message;
    case Kind::UploadFailed: return fmt::format("upload failed (HTTP {}): {}", status_code, message);
  }
  // Reached only if kind holds a value outside the enum. There is no default case, so compilers
  // can warn about a kind that was forgotten.
  return message;
}

Result<BucketClient, BucketClientError> BucketClientBuilder::build() && {
  // The pairs hold pointers to the optionals, so nothing is copied. Only absence counts as
  // missing: a setting that is present but empty passes this loop.
  for (auto [name, value] : {std::pair("access_key", &access_key), std::pair("secret_key", &secret_key),
                             std::pair("region_name", &region_name), std::pair("bucket_name", &bucket_name)})
    if (!*value) return fail(BucketClientError{Kind::ClientBuilderSetupError, fmt::format("{} is required", name)});

  s3::Bucket bucket{.name = *bucket_name,
                    .region = *region_name,
                    .access_key = *access_key,
                    .secret_key = *secret_key,
                    .request_timeout = request_timeout.value_or(std::chrono::milliseconds(0))};
  if (endpoint) {
    bucket.endpoint = *endpoint;
    auto configured = s3::configure(std::move(bucket));
    if (!configured) return fail(BucketClientError{Kind::S3Error, configured.error().display()});
    return BucketClient(std::move(*configured));
  }
  // This path doesn't go through s3::configure, so the endpoint and name_in_host are set by hand
  // below.
  auto amazon = s3::amazon_endpoint(bucket.region);
  if (!amazon)
    return fail(BucketClientError{
        Kind::ClientBuilderSetupError,
        fmt::format("invalid region {}: {}", quoted_text(bucket.region), quoted_text(amazon.error().display()))});
  bucket.endpoint = *amazon;
  bucket.name_in_host = true;
  return BucketClient(std::move(bucket));
}

Result<void, BucketClientError> BucketClient::upload_file_bytes(std::string_view object_path, s3::Contents contents,
                                                                std::optional<std::string> content_type) const {
  // ObjectName drops leading slashes, so "/a/b" and "a/b" are the same object.
  auto answer = s3::put_object(bucket_, ObjectName(object_path).text, std::move(contents),
                               content_type.value_or("application/octet-stream"));
  if (!answer) {
    auto kind = answer.error().kind == http::ClientError::Kind::File ? Kind::IoError : Kind::S3Error;
    return fail(BucketClientError{kind, answer.error().message});
  }
  // The Result from put_object only says whether there was a response, so a refusal by the store
  // has to be recognized by its status.
  if (!answer->is_success()) return fail(BucketClientError{Kind::UploadFailed, answer->body, answer->status});
  return {};
}
