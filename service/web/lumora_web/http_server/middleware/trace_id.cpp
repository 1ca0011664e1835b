/*
 * Gives each request that passes through it a new trace id and its client's address as task
 * values, before the next handler runs.
 */
#include "schema/trace_id/trace_id.h"
#include "lib/deprecated/http_server_common/request.h"
#include "lib/runtime/runtime.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware trace_id() {
  return [](http::Request& request, const http::Handler& next) {
    runtime::task_values() = {.trace_id = TraceId::generate().text,
                              .caller = {.address = client_key_of_address(get_request_ip(request))}};
    return next(request);
  };
}
