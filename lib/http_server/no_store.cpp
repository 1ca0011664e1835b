/*
 * Runs the inner handler first and edits its response afterwards, so a Cache-Control value the
 * handler has set wins.
 */
#include "lib/http_server/no_store.h"

namespace http {

Middleware no_store() {
  return [](Request& request, const Handler& next) {
    auto response = next(request);
    if (request.method == "GET" && !response.headers.get("Cache-Control"))
      response.headers.add("Cache-Control", "no-store");
    return response;
  };
}

}  // namespace http
