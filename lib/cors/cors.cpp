/*
 * Builds the policy from the environment and applies it as middleware. A preflight gets an empty
 * response without reaching the next handler, while other requests are handled first and get their
 * headers afterwards. Both then pass the same check of the origin.
 */
#include "lib/cors/cors.h"

#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "lib/text/text.h"

static bool is_localhost(std::string_view origin) {
  for (std::string_view start : {"http://localhost", "https://localhost"})
    if (origin.starts_with(start)) return origin.size() == start.size() || origin[start.size()] == ':';
  return false;
}

// Listed origins must match exactly, including scheme and port.
bool CorsPolicy::allows(std::string_view origin) const {
  return std::ranges::find(allowed_origins, origin) != allowed_origins.end() ||
         (allows_localhost && is_localhost(origin));
}

CorsPolicy build_cors_config(ServerEnvironment environment) {
  log_info("Setting up CORS for environment: {}", environment);
  CorsPolicy policy{.allowed_origins = {}, .allows_localhost = environment == ServerEnvironment::Development};
  auto setting = get_env_string_or_default("CORS_ALLOWED_ORIGINS", "");
  for (auto origin : comma_separated(setting)) policy.allowed_origins.emplace_back(origin);
  return policy;
}

// An OPTIONS request that lacks one of the two headers goes to the next handler like any other.
static bool is_preflight(const http::Request& request) {
  return request.method == "OPTIONS" && request.header("Origin") && request.header("Access-Control-Request-Method");
}

http::Middleware cors(CorsPolicy policy) {
  return [policy = std::move(policy)](http::Request& request, const http::Handler& next) {
    // Copied before the handler runs, since that may change the request.
    std::string origin(request.header("Origin").value_or(""));
    bool preflight = is_preflight(request);
    auto response = preflight ? http::Response{} : next(request);
    // Added for refused origins too. Otherwise a shared cache could give a response without the
    // headers below to an allowed site.
    response.headers.add("Vary", "Origin");
    if (!policy.allows(origin)) return response;
    // Names the one origin, because browsers don't accept "*" together with credentials.
    response.headers.set("Access-Control-Allow-Origin", std::move(origin));
    response.headers.set("Access-Control-Allow-Credentials", "true");
    if (!preflight) return response;
    response.headers.set("Access-Control-Allow-Methods", "GET, POST, PUT, PATCH, DELETE, HEAD");
    response.headers.set("Access-Control-Max-Age", "3600");
    if (auto headers = request.header("Access-Control-Request-Headers"))
      response.headers.set("Access-Control-Allow-Headers", std::string(*headers));
    return response;
  };
}
