#pragma once
// Outgoing HTTP:  auto answer = TRY(http::fetch({.url = url, .headers = {{"Accept", "*/*"}}}));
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
  // BadUrl: also headers that can't be sent. File: one to be sent or written.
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
  std::optional<std::filesystem::path> file;  // in place of the bytes
};

struct ClientRequest {
  std::string method = "GET";
  std::string url;
  Headers headers = {};  // sent in this order
  std::string body = {};
  std::optional<std::filesystem::path> body_file = {};  // in place of the body
  std::vector<UploadPart> form = {};                    // in place of the body

  std::chrono::milliseconds connect_timeout = std::chrono::seconds(10);
  std::chrono::milliseconds timeout = std::chrono::seconds(60);       // for everything; 0: no limit
  std::chrono::milliseconds idle_timeout = std::chrono::seconds(30);  // without a new byte
  int redirects = 10;
  uint64_t largest_body = 1ull << 30;
  // Of an answer that is no success. The rest isn't read: such bodies end up in logs, alerts and rows.
  size_t largest_error_body = 64 << 10;
  // Where the body of a successful answer goes; that of any other comes in the response, as without a file.
  std::optional<std::filesystem::path> into_file = {};
  // Told each size that the body grows to. Where it says that there is no room for that, the answer is TooLarge.
  std::function<bool(uint64_t)> has_room_for = {};
  // For addresses that callers send: refuses loopback, private and link-local ones after name resolution, redirects
  // included. The setting ALLOW_PRIVATE_DOWNLOADS turns that off for development and tests. What a few compressed
  // bytes blow up to is TooLarge then, whatever the setting says.
  bool public_addresses_only = false;
  // Set for our own services, and for what serves everybody. All else is sent for strangers only so often: see
  // lib/runtime/anonymous_callers.h.
  bool exempt_from_rate_limit = false;
};

struct ClientResponse {
  int status = 0;
  Headers headers;
  std::string body;
  std::string url;  // after redirects
  bool is_success() const { return status >= 200 && status < 300; }
};

// Any answer is a success here, whatever its status.
Result<ClientResponse, ClientError> fetch(const ClientRequest& request);

}  // namespace http
