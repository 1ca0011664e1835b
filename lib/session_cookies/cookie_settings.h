#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/http/cookie.h"

// Where the server's own cookies are valid.
struct CookieSettings {
  std::string domain;                          // empty: only the host that set the cookie gets it back
  bool secure = true;                          // only over https
  std::vector<std::string> site_domains = {};  // sites that this server serves beside that domain

  // ".example.com" for the hosts "example.com" and "api.example.com" of a site; none for any other.
  std::optional<std::string> site_domain_of(std::string_view host) const;

  // A cookie for the whole site of the request's host, which scripts can't read and other sites can't send along; kept
  // for twenty years.
  http::Cookie permanent_cookie(std::string name, std::string value, const http::Headers& request) const;
};
