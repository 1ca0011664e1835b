#pragma once
// CORS: decides which web sites may call this server from a visitor's browser.
#include <string>
#include <vector>

#include "lib/bootstrap/server_environment.h"
#include "lib/http_server/http_server.h"

struct CorsPolicy {
  std::vector<std::string> allowed_origins;  // "https://example.com"
  bool allows_localhost = false;             // on any port

  bool allows(std::string_view origin) const;
};

// Reads the allowed origins from CORS_ALLOWED_ORIGINS, separated by commas. In development, localhost is allowed as
// well.
CorsPolicy build_cors_config(ServerEnvironment environment);

// Responds to preflight requests itself. Other requests are always handled, but if the origin is not allowed, the
// browser hides the response from the page.
http::Middleware cors(CorsPolicy policy);
