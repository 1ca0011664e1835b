#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware hide_secret_query() {
  return [](http::Request& request, const http::Handler& next) {
    // This applies to every path, because a webhook may be rejected before it reaches its handler, or use a mistyped
    // path.
    if (request.query.starts_with("secret=") || request.query.contains("&secret=")) request.target = request.path;
    return next(request);
  };
}
