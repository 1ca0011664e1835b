#include "schema/trace_id/trace_id.h"
#include "lib/runtime/runtime.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware trace_id() {
  return [](http::Request& request, const http::Handler& next) {
    runtime::task_values().trace_id = TraceId::generate().text;
    return next(request);
  };
}
