#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/http/cookie.h"

// Determines for which sites the server's cookies are valid.
struct CookieSettings {
  std::string domain;                          // if empty, browsers return a cookie only to the host that set it
  bool secure = true;                          // send cookies only over https
  std::vector<std::string> site_domains = {};  // further sites that this server serves

  // Returns ".example.com" if "example.com" is one of the sites and the host is "example.com" or "api.example.com".
  // Returns nullopt for any other host.
  std::optional<std::string> site_domain_of(std::string_view host) const;

  // Returns a cookie for the whole site to which the request's host belongs. Scripts can't read it, and it lasts for
  // twenty years. Other sites can't send it along, except when the user follows a link (SameSite=Lax). So a GET request
  // must never do harm.
  http::Cookie permanent_cookie(std::string name, std::string value, const http::Headers& request) const;
};
