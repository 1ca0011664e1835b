#include "service/web/lumora_web/http_server/serve.h"

#include "lib/cors/cors.h"
#include "lib/easyenv/env.h"
#include "lib/http_server/access_log.h"
#include "lib/http_server/bind_or_exit.h"
#include "lib/http_server/no_store.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"
#include "service/web/lumora_web/http_server/routes/route_table.h"

http::Handler http_application(ServerState& state) {
  std::vector<http::Middleware> outermost_first{
      trace_id(),
      http::no_store(),
      hide_secret_query(),
      // Operators search the log for the trace id and the request, as docs/operations.md explains.
      http::access_log(R"([%{HOSTNAME}e] IP=[%{X-Forwarded-For}i] %{CF-Ray}i %{trace_id}xi "%r" %s %b "%{Referer}i" )"
                       R"("%{User-Agent}i" %T)",
                       {"/liveness", "/readiness"}),
      cors(build_cors_config(state.server_environment)),  // outside what rejects requests, so that pages can read why
      limit_addresses(),
      http::compression(),  // inside the limit, because many large responses may wait for it
      banned_cidr_filter(state.cidr_bans),
      banned_ip_filter(state.ip_bans),
      state.disabled_endpoint_filter,
      pushback_filter(state.feature_flags),
      error_alerting(state),
      default_headers(state),
      request_metrics(state.metrics),
      anonymous_caller_limit(state),
  };
  return http::wrap(std::move(outermost_first), endpoint_router(state));
}

Result<void> serve(ServerState& state) {
  auto workers = TRY(get_env_num<uint32_t>("NUM_WORKERS", 8));
  auto server =
      http::bind_or_exit({.address = get_env_string_or_default("BIND_ADDRESS", "0.0.0.0:12345"), .workers = workers},
                         http_application(state));
  log_info("Listening on {}", server.address());
  http::run_until_signal(server);
  return {};
}
