#include "service/web/lumora_web/http_server/routes/route_table.h"

#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

#define ROUTE(method, pattern, handler, others) http::Response handler(Call& call);
#include "service/web/lumora_web/http_server/routes/routes.inc"
#undef ROUTE

http::Response default_route_404(Call& call);

static constexpr EndpointRoute routes[] = {
#define ROUTE(method, pattern, handler, others) {#method, pattern, handler, http::OtherMethods::others},
#include "service/web/lumora_web/http_server/routes/routes.inc"
};

// Calls the handler. Converts an exception into a response, so that the middleware can log, count and report it.
static http::Response run(http::Response (*handler)(Call&), Call call) {
  try {
    return handler(call);
  } catch (const std::exception& error) {
    return CommonWebError::from_error_with_message("uncaught exception in a request handler", Error(error.what()))
        .error_response();
  }
}

std::span<const EndpointRoute> endpoint_routes() { return routes; }

http::Router endpoint_router(ServerState& server) {
  http::Router router;
  auto with_state = [&server](http::Response (*handler)(Call&)) {
    return [&server, handler](http::Request& request) { return run(handler, {request, server}); };
  };
  for (const auto& route : routes) router.add({route.method, route.pattern, with_state(route.handler), route.others});
  // No endpoint has these paths, but a placeholder in a similar route would match them.
  for (auto pattern : {"/v1/tags/media_file", "/v1/tags/media_files"})
    for (auto method : {"GET", "POST", "DELETE"})
      router.add({method, pattern, with_state(default_route_404), http::OtherMethods::NotFound});
  router.set_not_found(with_state(default_route_404));
  return router;
}
