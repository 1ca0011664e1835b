#pragma once
// Parses absolute URLs. Like a browser, it is lenient and encodes white space and non-ASCII letters. Outgoing requests
// read URLs by the same rules, so a check and the request after it see the same host.
#include <optional>
#include <string>
#include <string_view>

#include "lib/result/result.h"

struct UrlError {
  std::string message;
  std::string display() const { return message; }
};

struct Url {
  std::string scheme, host;         // lower case
  std::optional<std::string> port;  // if the URL contains it
  std::string path;                 // at least "/", still encoded
  std::string query;                // without "?"
  std::string text;                 // the whole URL, as it is requested

  static Result<Url, UrlError> parse(std::string_view text);
  // Also accepts "example.com:80".
  static Result<Url, UrlError> parse_without_scheme(std::string_view text);
};
