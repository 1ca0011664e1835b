#pragma once
// Sends HTTP requests:  auto response = TRY(http::fetch({.url = url, .headers = {{"Accept", "*/*"}}}));
#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "lib/http/headers.h"
#include "lib/result/result.h"

namespace http {

struct ClientError {
  // BadUrl can also mean that a header contains a line break. File means that a file couldn't be read or written.
  enum class Kind : uint8_t {
    BadUrl,
    Connect,
    Tls,
    TimedOut,
    TooLarge,
    TooManyRedirects,
    ForbiddenAddress,
    RateLimited,
    ConnectionLost,
    File
  };
  Kind kind;
  std::string message;
  std::string display() const { return message; }
};

struct UploadPart {  // of a multipart form
  std::string name;
  std::optional<std::string> file_name, content_type;
  std::string bytes;
  std::optional<std::filesystem::path> file;  // sent instead of the bytes
};

struct ClientRequest {
  std::string method = "GET";
  std::string url;
  Headers headers = {};  // sent in this order; without a User-Agent, a default one is added
  std::string body = {};
  std::optional<std::filesystem::path> body_file = {};  // sent instead of the body
  std::vector<UploadPart> form = {};                    // sent instead of the body

  std::chrono::milliseconds connect_timeout = std::chrono::seconds(10);
  std::chrono::milliseconds timeout = std::chrono::seconds(60);       // for the whole request; 0 means no limit
  std::chrono::milliseconds idle_timeout = std::chrono::seconds(30);  // the longest time without a new byte
  int redirects = 10;
  uint64_t largest_body = 1ull << 30;
  // The body of an unsuccessful response is cut off at this size, because such bodies end up in logs, alerts and
  // database rows. The rest is not read.
  size_t largest_error_body = 64 << 10;
  // The body of a successful response is written to this file. Any other body is still in ClientResponse::body.
  std::optional<std::filesystem::path> into_file = {};
  // Called with the size of the body whenever it has grown. If it returns false, the request fails with TooLarge.
  std::function<bool(uint64_t)> has_room_for = {};
  // Set this if the URL comes from a caller. The request then never connects to a loopback, private or link-local
  // address, even if a host name or a redirect leads there. The setting ALLOW_PRIVATE_DOWNLOADS turns that off for
  // development and tests. Regardless of the setting, a compressed body that becomes far larger than what was sent
  // fails with TooLarge.
  bool public_addresses_only = false;
  // Set this for requests to our own services, and for those that serve all users. Other requests are rate-limited if
  // the caller is anonymous: see lib/runtime/anonymous_callers.h.
  bool exempt_from_rate_limit = false;
};

struct ClientResponse {
  int status = 0;
  Headers headers;
  std::string body;
  std::string url;  // after redirects
  bool is_success() const { return status >= 200 && status < 300; }
};

// Sends a request and returns the response. A status such as 404 or 500 is not a failure.
Result<ClientResponse, ClientError> fetch(const ClientRequest& request);

}  // namespace http
