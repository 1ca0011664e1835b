/*
 * Chooses the domain of a cookie by the request's host, and builds long-lived cookies with it.
 */
#include "lib/session_cookies/cookie_settings.h"

std::optional<std::string> CookieSettings::site_domain_of(std::string_view host) const {
  for (const auto& site : site_domains)
    if (host == site || host == "api." + site) return "." + site;
  return std::nullopt;
}

http::Cookie CookieSettings::permanent_cookie(std::string name, std::string value, const http::Headers& request) const {
  http::Cookie cookie{.name = std::move(name),
                      .value = std::move(value),
                      .http_only = true,
                      .secure = secure,
                      .same_site = "Lax",
                      .path = "/",
                      .domain = site_domain_of(request.get("Host").value_or("")).value_or(domain)};
  cookie.make_permanent();
  return cookie;
}
