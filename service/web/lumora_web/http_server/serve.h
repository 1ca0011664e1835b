#pragma once
#include "service/web/lumora_web/state/server_state.h"

// The endpoints with everything around them: what a request meets on its way in and its answer on the way out.
http::Handler http_application(ServerState& state);

// Listens on BIND_ADDRESS with NUM_WORKERS threads until a signal asks the process to end.
Result<void> serve(ServerState& state);
