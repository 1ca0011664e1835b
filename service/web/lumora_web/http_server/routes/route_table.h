#pragma once
// The table of all endpoints, routes.inc, as the server mounts it.
#include <span>
#include <string_view>

#include "service/web/lumora_web/http_server/answer.h"

struct EndpointRoute {
  std::string_view method, pattern;
  http::Response (*handler)(Call&);
  http::OtherMethods others;
};
std::span<const EndpointRoute> endpoint_routes();

// The router over the whole table; the state outlives it.
http::Router endpoint_router(ServerState& server);
