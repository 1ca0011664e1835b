#pragma once
// The table of all endpoints, which is in routes.inc.
#include <span>
#include <string_view>

#include "service/web/lumora_web/http_server/answer.h"

struct EndpointRoute {
  std::string_view method, pattern;
  http::Response (*handler)(Call&);
  http::OtherMethods others;
};
std::span<const EndpointRoute> endpoint_routes();

// Returns a router for all endpoints. `server` must outlive it.
http::Router endpoint_router(ServerState& server);
