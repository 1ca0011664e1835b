#include "service/web/lumora_web/http_server/middleware/middleware.h"

http::Middleware hide_secret_query() {
  return [](http::Request& request, const http::Handler& next) {
    // On every path: a delivery may be refused before its handler, or be sent to a mistyped address.
    if (request.query.starts_with("secret=") || request.query.contains("&secret=")) request.target = request.path;
    return next(request);
  };
}
