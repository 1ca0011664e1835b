#include "lib/random/random.h"
#include "lib/runtime/runtime.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware trace_id() {
  return [](http::Request& request, const http::Handler& next) {
    runtime::task_values().trace_id = "trace_" + crockford_entropy_lower(26);
    return next(request);
  };
}
