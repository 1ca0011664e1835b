/*
 * Computes the headers of AWS signature version 4. The request is reduced to a canonical text,
 * whose hash is put with time and scope into a second text, and this is signed with a key derived
 * from the secret.
 */
#include "lib/s3/signature.h"

#include <fmt/chrono.h>

#include "lib/hashing/hashing.h"
#include "lib/text/hex.h"

namespace s3 {

http::Headers signed_headers(const Bucket& bucket, std::string_view method, std::string_view url,
                             std::optional<std::string_view> content_type, std::string_view body_hash, DateTime now) {
  url = url.substr(url.find("//") + 2);
  auto host = url.substr(0, url.find('/'));
  auto path = url.substr(host.size());
  auto time = fmt::format("{:%Y%m%dT%H%M%SZ}", fmt::gmtime(now));
  auto day = time.substr(0, 8);

  // Both lists are sorted by the headers' names.
  auto headers = fmt::format("host:{}\nx-amz-content-sha256:{}\nx-amz-date:{}\n", host, body_hash, time);
  std::string names = "host;x-amz-content-sha256;x-amz-date";
  if (content_type) {
    headers = fmt::format("content-type:{}\n{}", *content_type, headers);
    names = "content-type;" + names;
  }
  // The empty line after the path stands for the query, so the URL must not have one.
  auto request = fmt::format("{}\n{}\n\n{}\n{}\n{}", method, path, headers, names, body_hash);
  auto scope = fmt::format("{}/{}/s3/aws4_request", day, bucket.region);
  auto text = fmt::format("AWS4-HMAC-SHA256\n{}\n{}\n{}", time, scope, sha256_hash_bytes(request));

  // Each HMAC is the key of the next, which binds the result to day, region and service.
  std::string key = "AWS4" + bucket.secret_key;
  for (std::string_view part : {std::string_view(day), std::string_view(bucket.region), std::string_view("s3"),
                                std::string_view("aws4_request")})
    key = hmac_sha256(key, part);

  return {{"Host", std::string(host)},
          {"x-amz-date", time},
          {"x-amz-content-sha256", std::string(body_hash)},
          {"Authorization", fmt::format("AWS4-HMAC-SHA256 Credential={}/{}, SignedHeaders={}, Signature={}",
                                        bucket.access_key, scope, names, to_hex(hmac_sha256(key, text)))}};
}

}  // namespace s3
