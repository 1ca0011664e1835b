#pragma once
#include "lib/http_server/http_server.h"
#include "service/web/placeholder_service/env_args.h"

struct ServerState {
  std::string hostname;
  std::optional<std::string> maybe_status_alert_category, maybe_status_alert_custom_message;
  std::string community_chat_url;

  static ServerState build(const EnvArgs& args);
};

// The server's status paths with fixed answers of its shapes; everything else gets 429, so that callers wait.
http::Router build_routes(const ServerState& state);

// The routes with what stands around them.
http::Handler build_application(const EnvArgs& args);
