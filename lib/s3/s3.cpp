/*
 * Builds the URLs of objects and sends signed uploads and downloads over HTTP. A bucket's endpoint
 * is checked once by `configure`; after that each request gets its URL from `object_url` and its
 * headers from `signed_headers`. Uploads run in a loop that signs every attempt anew and asks
 * `passing_failure` whether another one is worthwhile, while downloads are tried once.
 */
#include "lib/s3/s3.h"

#include <re2/re2.h>

#include <boost/url/parse.hpp>

#include "lib/hashing/hashing.h"
#include "lib/log/log.h"
#include "lib/reflect/words.h"
#include "lib/runtime/runtime.h"
#include "lib/s3/signature.h"
#include "lib/time/time.h"

namespace s3 {

using namespace std::chrono_literals;

static constexpr std::string_view google_endpoint = "https://storage.googleapis.com";

Result<Bucket> configure(Bucket bucket) {
  auto url = boost::urls::parse_uri(bucket.endpoint);
  // An endpoint without a scheme, such as "storage.example.com", already fails to parse as a URI.
  if (!url || !url->scheme().starts_with("http") || url->host().empty())
    return fail("invalid S3 endpoint URL: " + quoted_text(bucket.endpoint));
  bucket.name_in_host = bucket.endpoint == google_endpoint;
  return bucket;
}

Result<std::string> amazon_endpoint(std::string_view region) {
  // The region becomes part of a host name, so nothing but this form may pass: "eu-west-1" is
  // "eu", "-west" and "-1", while a dot or slash could lead to another host.
  static const RE2 form("[a-z]{2}(-[a-z]+)+-[0-9]");
  if (!RE2::FullMatch({region.data(), region.size()}, form)) return fail("no such region");
  return fmt::format("https://s3.{}.amazonaws.com{}", region, region.starts_with("cn-") ? ".cn" : "");
}

// Encodes the parts between slashes one by one, so that the slashes themselves stay. Empty parts
// are kept: "public//a/" comes out unchanged.
static std::string path_encode(std::string_view name) {
  std::string path;
  for (size_t start = 0; start <= name.size();) {
    // Behind the last slash `find` returns npos, which `min` turns into the end of the name.
    size_t end = std::min(name.find('/', start), name.size());
    path += http::percent_encode(name.substr(start, end - start));
    if (end < name.size()) path += '/';
    start = end + 1;
  }
  return path;
}

std::string object_url(const Bucket& bucket, std::string_view name) {
  std::string_view endpoint = bucket.endpoint;
  while (endpoint.ends_with('/')) endpoint.remove_suffix(1);
  // Removes one slash only; a second one belongs to the object's name.
  if (name.starts_with('/')) name.remove_prefix(1);
  if (!bucket.name_in_host) return fmt::format("{}/{}/{}", endpoint, bucket.name, path_encode(name));
  auto host = endpoint.find("://") + 3;
  return fmt::format("{}{}.{}/{}", endpoint.substr(0, host), bucket.name, endpoint.substr(host), path_encode(name));
}

// Reads a file completely before the upload begins. The signature covers this hash, so the file
// must not change until the last attempt has ended.
static Result<std::string, http::ClientError> hash_of(const Contents& contents) {
  if (auto* bytes = std::get_if<std::string>(&contents)) return sha256_hash_bytes(*bytes);
  auto hash = sha256_hash_file(std::get<std::filesystem::path>(contents));
  if (!hash) return fail(http::ClientError{http::ClientError::Kind::File, hash.error().display()});
  return *hash;
}

static http::ClientRequest unsigned_request(const Bucket& bucket, std::string method, std::string_view name) {
  // Redirects are off because the signature covers host and path and wouldn't fit another address.
  return {.method = std::move(method),
          .url = object_url(bucket, name),
          .timeout = bucket.request_timeout,
          .idle_timeout = std::chrono::minutes(1),
          .redirects = 0,
          .exempt_from_rate_limit = true};
}

// Returns why an attempt to upload failed if another one may succeed, and an empty text otherwise.
static std::string passing_failure(const Result<http::ClientResponse, http::ClientError>& response,
                                   runtime::Clock::duration since_first_attempt) {
  using Kind = http::ClientError::Kind;
  // Other statuses, such as 403, would come again, so they end the attempts.
  if (response)
    return response->status == 500 || response->status == 503 ? fmt::format("HTTP {}", response->status) : "";
  auto [kind, message] = response.error();
  bool lost_connection = kind == Kind::ConnectionLost || kind == Kind::Tls || kind == Kind::Connect;
  return lost_connection && since_first_attempt < 10s ? quoted_text(message) : "";
}

Result<http::ClientResponse, http::ClientError> put_object(const Bucket& bucket, std::string_view name,
                                                           Contents contents, std::string_view content_type) {
  constexpr auto first_pause = 200ms, last_pause = 1600ms;
  // Must come before the bytes are moved into the request. One hash serves all attempts, and
  // hashing a large file doesn't count towards the 10 s.
  auto hash = TRY(hash_of(contents));
  auto request = unsigned_request(bucket, "PUT", name);
  if (auto* bytes = std::get_if<std::string>(&contents)) request.body = std::move(*bytes);
  else request.body_file = std::get<std::filesystem::path>(std::move(contents));
  auto start = runtime::Clock::now();
  for (auto pause = first_pause;; pause *= 2) {
    request.headers = signed_headers(bucket, request.method, request.url, content_type, hash, utc_now());
    request.headers.add("Content-Type", std::string(content_type));
    request.headers.add("Connection", "close");  // because a busy server would stay busy on the same connection
    auto response = http::fetch(request);
    auto failure = passing_failure(response, runtime::Clock::now() - start);
    // The pauses are 200, 400, 800 and 1600 ms. After the fifth attempt `pause` is 3200, and the
    // last response or error is returned as it is.
    if (failure.empty() || pause > last_pause) return response;
    log_warn("An upload to the bucket {} failed: {}. Repeating it in {} ms.", bucket.name, failure, pause.count());
    runtime::sleep_for(pause);
  }
}

Result<http::ClientResponse, http::ClientError> get_object(const Bucket& bucket, std::string_view name,
                                                           const std::filesystem::path& into_file) {
  auto request = unsigned_request(bucket, "GET", name);
  // A GET has neither a body nor a Content-Type, so the hash is that of no bytes and no type is
  // signed.
  request.headers = signed_headers(bucket, request.method, request.url, std::nullopt, sha256_hash_bytes(""), utc_now());
  request.into_file = into_file;
  // Lifts the limit on the body's size, since the object goes to a file and not into memory.
  request.largest_body = UINT64_MAX;
  return http::fetch(request);
}

}  // namespace s3
