#pragma once
// Finds the web site to which a payment site sends the user back: the one that belongs to the API host of the request.
#include <map>
#include <string>
#include <string_view>

#include "lib/bootstrap/server_environment.h"
#include "lib/http_server/http_server.h"

class ThirdPartyUrlRedirector {
 public:
  // Reads a setting such as "api.example.com=https://example.com, api.example.org=https://www.example.org".
  static Result<ThirdPartyUrlRedirector> from_setting(std::string_view front_ends_by_api_host);

  // Returns the front end's URL, followed by the path. In development, the front end of the API at localhost:PORT is at
  // port PORT + 1000.
  Result<std::string> frontend_redirect_url_for_path(ServerEnvironment environment, const http::Request& request,
                                                     std::string_view path) const;

 private:
  std::map<std::string, std::string, std::less<>> front_ends_;
};
