#pragma once
#include "lib/bootstrap/bootstrap.h"
#include "service/web/lumora_web/state/server_state.h"

// Creates the state that all handlers share, from environment variables. They are read in a fixed order, so that a
// wrong setting is always reported in the same way. Fails if a required setting is missing.
Result<std::unique_ptr<ServerState>> setup_dependencies(const ContainerEnvironment& container);
