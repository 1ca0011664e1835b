#include "service/web/lumora_web/http_server/serve.h"

#include "lib/cors/cors.h"
#include "lib/easyenv/env.h"
#include "lib/http_server/access_log.h"
#include "lib/http_server/bind_or_exit.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/routes/route_table.h"

static http::Middleware default_headers(const ServerState& state) {
  http::Headers headers{{"X-Backend-Hostname", state.hostname}, {"X-Build-Sha", state.build_sha}};
  return [headers = std::move(headers)](http::Request& request, const http::Handler& next) {
    auto response = next(request);
    for (const auto& [name, value] : headers)
      if (!response.headers.get(name)) response.headers.add(name, value);
    return response;
  };
}

http::Handler http_application(ServerState& state) {
  std::vector<http::Middleware> outermost_first{
      http::compression(),
      http::access_log(R"([%{HOSTNAME}e] IP=[%{X-Forwarded-For}i] %{CF-Ray}i %{trace_id}xi "%r" %s %b "%{Referer}i" )"
                       R"("%{User-Agent}i" %T)",
                       {"/liveness", "/readiness"}),
      banned_ip_filter(state.ip_bans),
      default_headers(state),
      cors(build_cors_config(state.server_environment)),
  };
  return http::wrap(std::move(outermost_first), endpoint_router(state));
}

Result<void> serve(ServerState& state) {
  auto server = http::bind_or_exit({.address = get_env_string_or_default("BIND_ADDRESS", "0.0.0.0:12345"),
                                    .workers = TRY(get_env_num<uint32_t>("NUM_WORKERS", 8))},
                                   http_application(state));
  log_info("Listening on {}", server.address());
  http::run_until_signal(server);
  return {};
}
