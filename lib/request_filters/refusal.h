#pragma once
#include "lib/http_server/http_server.h"
#include "lib/json/json.h"

struct Refusal {
  bool success = false;
  std::string error_reason;
};

// Returns the response with which a filter or a handler rejects a request.
inline http::Response refusal(int status, std::string reason) {
  return {.status = status,
          .headers = {{"Content-Type", "application/json"}},
          .body = json::write(Refusal{.error_reason = std::move(reason)})};
}
