#pragma once
// Returns an error as a response whose body is only the error itself, as JSON.
#include <optional>
#include <string>

#include "lib/http_server/http_server.h"
#include "lib/json/json.h"

template <class E>
http::Response serialize_as_json_error(const E& error) {
  return {.status = error.status_code(), .headers = {{"Content-Type", "application/json"}}, .body = json::write(error)};
}

// An error that clients recognize by its name. In JSON it is "ServerError", or {"BadInput":"why"} if it has a text.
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
