/*
 * Answers with a fixed HTML page and status 404, and logs a warning.
 */
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/answer.h"

http::Response default_route_404(Call&) {
  log_warn("404 not found");
  return {.status = 404, .headers = {{"Content-Type", "text/html; charset=utf-8"}}, .body = "<h1>not found</h1>"};
}
