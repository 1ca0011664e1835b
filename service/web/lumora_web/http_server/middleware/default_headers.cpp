/*
 * Adds headers to responses on their way out. The fixed ones are built once and give way to a
 * header of the same name from the handler; the trace id is read for each request and set without
 * that check.
 */
#include "lib/runtime/runtime.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware default_headers(const ServerState& state) {
  http::Headers headers{{"X-Backend-Hostname", state.hostname},
                        {"X-Build-Sha", state.build_sha},
                        {"Cross-Origin-Opener-Policy", "same-origin"},
                        {"Cross-Origin-Embedder-Policy", "require-corp"}};
  return [headers = std::move(headers)](http::Request& request, const http::Handler& next) {
    auto response = next(request);
    for (const auto& [name, value] : headers)
      if (!response.headers.get(name)) response.headers.add(name, value);
    response.headers.set("x-trace-id", runtime::task_values().trace_id);
    return response;
  };
}
