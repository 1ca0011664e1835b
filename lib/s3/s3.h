#pragma once
// Stores and loads objects in an S3-compatible store. Every request is signed (signature version 4).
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
  bool name_in_host = false;                    // otherwise, it is the first part of the path
  std::chrono::milliseconds request_timeout{};  // for each attempt; 0: no limit
};

// Checks the endpoint and sets `name_in_host`. For Google Cloud Storage the bucket's name is in the host, and for all
// others in the path.
Result<Bucket> configure(Bucket bucket);
// Returns Amazon's endpoint for a region such as "eu-west-1". Set `name_in_host` for it, and don't call configure(),
// which would reset that.
Result<std::string> amazon_endpoint(std::string_view region);

using Contents = std::variant<std::string, std::filesystem::path>;  // bytes, or a file that contains them

// Any response of the store counts as a success here, so check its status. A slash at the start of an object's name is
// ignored. If the store is busy (HTTP 500 or 503) or the connection fails, the upload is repeated up to four times,
// with pauses of 3 s in all. It isn't repeated after a timeout, or if the connection fails more than 10 s after the
// start, because the user may be waiting for it.
Result<http::ClientResponse, http::ClientError> put_object(const Bucket& bucket, std::string_view name,
                                                           Contents contents, std::string_view content_type);
// Writes the object into the file. An error response is in the body of the result instead.
Result<http::ClientResponse, http::ClientError> get_object(const Bucket& bucket, std::string_view name,
                                                           const std::filesystem::path& into_file);

std::string object_url(const Bucket& bucket, std::string_view name);

}  // namespace s3
