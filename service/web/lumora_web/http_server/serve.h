#pragma once
#include "service/web/lumora_web/state/server_state.h"

// Returns the handler for all requests: the endpoints, wrapped in the middleware.
http::Handler http_application(ServerState& state);

// Listens on BIND_ADDRESS with NUM_WORKERS threads until a signal asks the process to end.
Result<void> serve(ServerState& state);
