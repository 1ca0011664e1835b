/*
 * Turns requests away with a 429 while the switch is on, before any later handler sees them, and
 * logs each one. The switch and the name of the bypass header are read once, when the middleware
 * is created.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

static bool is_exempt(const http::Request& request, std::string_view user_agent, std::string_view bypass_header) {
  // "/" must match exactly, but "/_status" is a prefix, so "/_status/more" passes as well. The
  // bypass header's value isn't compared with anything.
  return request.path.starts_with("/_status") || request.path == "/" || user_agent.starts_with("GoogleHC") ||
         user_agent.starts_with("kube-probe") || get_request_header_optional(request, bypass_header);
}

http::Middleware pushback_filter(const StaticFeatureFlags& flags) {
  auto bypass_header = get_env_string_or_default("PUSHBACK_BYPASS_HEADER_NAME", "skip-loadshedder-gates");
  return [is_on = flags.global_429_pushback_filter_enabled, bypass_header = std::move(bypass_header)](
             http::Request& request, const http::Handler& next) {
    if (!is_on) return next(request);
    auto user_agent = get_request_user_agent(request).value_or("");
    if (is_exempt(request, user_agent, bypass_header)) return next(request);
    log_warn("dropped request: {} {} {} {}", get_request_ip(request), request.method, request.path, user_agent);
    return to_simple_json_error("ERR429.67: too many requests", 429);
  };
}
