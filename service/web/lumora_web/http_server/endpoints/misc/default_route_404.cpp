#include "service/web/lumora_web/http_server/answer.h"

http::Response default_route_404(Call&) {
  return {.status = 404, .headers = {{"Content-Type", "text/html; charset=utf-8"}}, .body = "<h1>404</h1>"};
}
