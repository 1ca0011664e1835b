#pragma once
#include "lib/http_server/http_server.h"
#include "service/web/placeholder_service/env_args.h"

struct ServerState {
  std::string hostname;
  std::optional<std::string> maybe_status_alert_category, maybe_status_alert_custom_message;
  std::string community_chat_url;

  static ServerState build(const EnvArgs& args);
};

// Returns the status endpoints of the API server, with fixed responses in the same format. All other paths get 429, so
// that clients wait and try again.
http::Router build_routes(const ServerState& state);

// Returns the routes, wrapped in the middleware.
http::Handler build_application(const EnvArgs& args);
