#pragma once
// Objects in an S3-compatible store. Every request is signed (signature version 4) and sent once.
#include <filesystem>
#include <optional>
#include <string>
#include <variant>

#include "lib/http_client/http_client.h"

namespace s3 {

struct Bucket {
  std::string name, region;
  std::string endpoint;  // https://storage.example.com
  std::string access_key, secret_key;
  bool name_in_host = false;                    // else the first part of the path
  std::chrono::milliseconds request_timeout{};  // 0: no limit
};

// Checks the endpoint and settles where the name goes: into the host for Google Cloud Storage, else into the path.
Result<Bucket> configure(Bucket bucket);
// Where Amazon keeps the buckets of a region such as "eu-west-1"; there the name goes into the host.
Result<std::string> amazon_endpoint(std::string_view region);

using Contents = std::variant<std::string, std::filesystem::path>;  // bytes, or the file that holds them

// Any answer of the store is a success here. An object name may begin with a slash; it is the same object without it.
Result<http::ClientResponse, http::ClientError> put_object(const Bucket& bucket, std::string_view name,
                                                           Contents contents, std::string_view content_type);
// The object comes into the file, a refusal into the response's body.
Result<http::ClientResponse, http::ClientError> get_object(const Bucket& bucket, std::string_view name,
                                                           const std::filesystem::path& into_file);

std::string object_url(const Bucket& bucket, std::string_view name);

}  // namespace s3
