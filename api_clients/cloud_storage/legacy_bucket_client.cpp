/*
 * Stores objects in one bucket and fetches them again. The public upload methods differ in whether
 * they take bytes or a file and whether the caller names a content type, and they lead to one of
 * two private methods that add the root path and send the object. Files are checked for
 * readability before that. A download writes straight to a file and takes the object's full key.
 * Failures are returned as texts, some of which are also logged here.
 */
#include "api_clients/cloud_storage/legacy_bucket_client.h"

#include <unistd.h>

#include "lib/log/log.h"
#include "lib/reflect/words.h"

Result<LegacyBucketClient> LegacyBucketClient::create(std::string access_key, std::string secret_key,
                                                      std::string region_name, std::string bucket_name,
                                                      std::string endpoint_url, std::optional<std::string> root_path,
                                                      std::chrono::milliseconds request_timeout) {
  LegacyBucketClient client;
  // If the settings are rejected, TRY returns the error and no client leaves this function.
  client.bucket_ = TRY(s3::configure({.name = std::move(bucket_name),
                                      .region = std::move(region_name),
                                      .endpoint = std::move(endpoint_url),
                                      .access_key = std::move(access_key),
                                      .secret_key = std::move(secret_key),
                                      .request_timeout = request_timeout}));
  client.root_path_ = std::move(root_path);
  return client;
}

// The root "a" and the name "b" give "a/b", while "a/" and "/b" give "a///b". Without a root path
// the name is the key.
std::string LegacyBucketClient::get_rooted_object_name(std::string_view object_name) const {
  return root_path_ ? fmt::format("{}/{}", *root_path_, object_name) : std::string(object_name);
}

// Checks the file before any request is made, so that the error names the file and the system's
// reason. This is only an early check: the file can still change or vanish before it is read, and
// then put_object has to report it.
static Result<void> must_be_readable(const std::filesystem::path& file) {
  if (access(file.c_str(), R_OK) == 0) return {};
  return fail(fmt::format("{}: {}", file.string(), strerror(errno)));
}

// Used when the caller names the content type. Unlike upload_without_type, it logs a transfer
// error itself before returning it, with the bucket's name, which the returned error doesn't add.
Result<void> LegacyBucketClient::upload(std::string_view object_name, s3::Contents contents,
                                        std::string_view content_type) const {
  auto rooted = get_rooted_object_name(object_name);
  log_info("Filename for bucket: {}", object_name);
  log_info("Rooted filename for bucket: {}", rooted);

  auto answer = s3::put_object(bucket_, rooted, std::move(contents), content_type);
  if (!answer) {
    log_error("S3 Upload Error for bucket name {}: {}", bucket_.name, quoted_text(answer.error().message));
    return fail(Error(answer.error()));
  }
  log_info("upload code: {}", answer->status);
  // A response of any status gets this far, so the status decides. The returned error holds only
  // the body, and the status is found in the log line above.
  if (answer->is_success()) return {};
  log_warn("upload body: {}", answer->body);
  return fail("upload failed: " + answer->body);
}

Result<void> LegacyBucketClient::upload_file_with_content_type(std::string_view object_name, std::string bytes,
                                                               std::string_view content_type) const {
  // The type of the argument decides what is stored: a string is the content itself, while a path,
  // as in the next method, names the file to read.
  return upload(object_name, std::move(bytes), content_type);
}

Result<void> LegacyBucketClient::upload_filename_with_content_type(std::string_view object_name,
                                                                   const std::filesystem::path& file,
                                                                   std::string_view content_type) const {
  TRY(must_be_readable(file));
  log_info("Uploading with content type...");
  return upload(object_name, file, content_type);
}

Result<void> LegacyBucketClient::upload_without_type(std::string_view object_name, s3::Contents contents) const {
  auto rooted = get_rooted_object_name(object_name);
  // TRY passes on transfer errors unlogged. A response that refuses the object is not such an
  // error and is handled below.
  auto answer = TRY(s3::put_object(bucket_, rooted, std::move(contents), "application/octet-stream"));
  if (!answer.is_success()) {
    log_warn("failed upload body: {}", answer.body);
    return fail("upload failed: " + answer.body);
  }
  log_info("Successfully uploaded file to bucket: {}", rooted);
  return {};
}

Result<void> LegacyBucketClient::upload_file(std::string_view object_name, std::string bytes) const {
  return upload_without_type(object_name, std::move(bytes));
}

Result<void> LegacyBucketClient::upload_filename(std::string_view object_name,
                                                 const std::filesystem::path& file) const {
  TRY(must_be_readable(file));
  log_info("Uploading...");
  return upload_without_type(object_name, file);
}

// To fetch something that was uploaded under a root path, pass the result of
// get_rooted_object_name. There are three outcomes: success, a missing object, and any other
// failure, whose message contains the status or the transfer error.
Result<void> LegacyBucketClient::download_file_to_disk(std::string_view object_name,
                                                       const std::filesystem::path& file) const {
  log_info("creating file for bucket download: {}", quoted_text(file.string()));
  auto answer = s3::get_object(bucket_, object_name, file);
  log_info("downloading from bucket (named '{}'), path: {}", bucket_.name, object_name);

  if (answer && answer->is_success()) {
    log_info("download code: {}", answer->status);
    return {};
  }
  // A missing object gets its own message with the object's name, so that it can be told from a
  // failure of the store.
  if (answer && answer->status == 404) {
    log_error("File not found in bucket (named '{}'), path: {}", bucket_.name, object_name);
    return fail(fmt::format("File not found in bucket: {}", object_name));
  }
  // Here answer is either a response with another unsuccessful status or no response at all, and
  // error() may be called only in the second case. A 403, for example, gives "HTTP 403: " and the
  // body.
  auto reason = answer ? fmt::format("HTTP {}: {}", answer->status, answer->body) : answer.error().message;
  return fail(fmt::format("Error downloading from bucket (named '{}'): {}", bucket_.name, reason));
}
