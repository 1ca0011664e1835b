#pragma once
// Errors of endpoints that answer with the error itself as JSON, without anything around it.
#include <optional>
#include <string>

#include "lib/http_server/http_server.h"
#include "lib/json/json.h"

template <class E>
http::Response serialize_as_json_error(const E& error) {
  return {.status = error.status_code(), .headers = {{"Content-Type", "application/json"}}, .body = json::write(error)};
}

// An error that clients know by its name: "ServerError", or {"BadInput":"why"} where it carries a text.
//
//   return fail(NamedError{400, "BadInput", "title is too long"});
struct NamedError {
  int status;
  std::string name;
  std::optional<std::string> text = {};

  int status_code() const { return status; }
  http::Response error_response() const { return serialize_as_json_error(*this); }
  std::string display() const;  // BadInput("why")
  void write_json(json::Writer& writer) const;
};
