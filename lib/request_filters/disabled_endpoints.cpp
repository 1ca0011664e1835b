/*
 * Puts the disabled endpoints into a router of their own and asks it about a request before
 * passing the request on. Paths are therefore matched by the router's rules and not by a
 * comparison of texts. The entries first go into a set of methods and patterns, which drops
 * duplicates.
 */
#include "lib/request_filters/disabled_endpoints.h"

#include <set>

#include "lib/files/list_file.h"
#include "lib/reflect/words.h"
#include "lib/request_filters/refusal.h"
#include "lib/text/text.h"

namespace {

struct Endpoint {
  std::string method, pattern;
  auto operator<=>(const Endpoint&) const = default;
};

// Patterns that differ only in the names of their placeholders are the same.
std::string without_placeholder_names(std::string_view pattern) {
  // Both braces stay and the name between them goes: "/v1/tts/{token}" becomes "/v1/tts/{}".
  std::string plain;
  bool in_name = false;
  for (char c : pattern) {
    if (c == '}') in_name = false;
    if (!in_name) plain += c;
    if (c == '{') in_name = true;
  }
  return plain;
}

// Tells the answer of the not-found handler from the 503 of a disabled endpoint.
constexpr int not_disabled = 0;

}  // namespace

Result<http::Middleware> disabled_endpoint_filter(const std::vector<std::string>& entries) {
  // Shared, so that copies of the filter, whose routers point to the same texts, keep those texts
  // alive.
  auto endpoints = std::make_shared<std::set<Endpoint>>();
  for (const auto& entry : entries) {
    auto slash = entry.find('/');
    if (slash == entry.npos) return fail("the endpoint has no path: " + quoted_text(entry));
    // Empty if the entry starts with its path, as in "/v1/news".
    std::string method(trim(entry.substr(0, slash)));
    auto pattern = without_placeholder_names(entry.substr(slash));
    if (!method.empty()) endpoints->insert({method, pattern});
    else
      for (auto any : {"GET", "POST", "PUT", "PATCH", "DELETE"}) endpoints->insert({any, pattern});
  }

  http::Router disabled;
  disabled.set_not_found([](http::Request&) { return http::Response{.status = not_disabled}; });
  for (const auto& endpoint : *endpoints)
    disabled.add({.method = endpoint.method,
                  .pattern = endpoint.pattern,
                  .handler = [](http::Request&) { return refusal(503, "endpoint is disabled"); },
                  .others = http::OtherMethods::NotFound});
  // Also captures `endpoints`, which owns the texts that the router points to.
  return [disabled, endpoints](http::Request& request, const http::Handler& next) {
    auto answer = disabled(request);
    return answer.status == not_disabled ? next(request) : answer;
  };
}

Result<http::Middleware> read_disabled_endpoint_filter(const std::filesystem::path& list_file) {
  return disabled_endpoint_filter(TRY(read_list_file(list_file)));
}
