#pragma once
// Absolute URLs taken apart, leniently: white space and other letters in them are encoded, as browsers do. Outgoing
// requests read URLs by the same rules, so that a check and the request that follows it see the same host.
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
  std::optional<std::string> port;  // when it is named
  std::string path;                 // "/" at least, still encoded
  std::string query;                // without "?"
  std::string text;                 // the whole, as it is requested

  static Result<Url, UrlError> parse(std::string_view text);
  // "example.com:80" is taken as well.
  static Result<Url, UrlError> parse_without_scheme(std::string_view text);
};
