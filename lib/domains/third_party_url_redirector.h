#pragma once
// Payment sites send people back to the web site from which they came, which the API host of their request tells.
#include <map>
#include <string>
#include <string_view>

#include "lib/bootstrap/server_environment.h"
#include "lib/http_server/http_server.h"

class ThirdPartyUrlRedirector {
 public:
  // "api.example.com=https://example.com, api.example.org=https://www.example.org"
  static Result<ThirdPartyUrlRedirector> from_setting(std::string_view front_ends_by_api_host);

  // The front end's address with the path behind it. In development the front end of localhost:PORT is on PORT + 1000.
  Result<std::string> frontend_redirect_url_for_path(ServerEnvironment environment, const http::Request& request,
                                                     std::string_view path) const;

 private:
  std::map<std::string, std::string, std::less<>> front_ends_;
};
