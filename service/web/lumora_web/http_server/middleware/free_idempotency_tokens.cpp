/*
 * Once a request has failed with status 400 or above, frees its idempotency token if the client
 * has left.
 */
#include "service/web/lumora_web/http_server/middleware/middleware.h"
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"

http::Middleware free_idempotency_tokens(const ServerState& state) {
  return [&state](http::Request& request, const http::Handler& next) {
    auto response = next(request);
    if (response.status >= 400) free_idempotency_token_if_client_has_left(state.mysql);
    return response;
  };
}
