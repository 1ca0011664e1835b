#pragma once
#include "lib/bootstrap/bootstrap.h"
#include "service/web/lumora_web/state/server_state.h"

// Builds what the handlers share from the environment, in a fixed order, so that a wrong setting is always reported the
// same way. A required setting that is missing ends start-up.
Result<std::unique_ptr<ServerState>> setup_dependencies(const ContainerEnvironment& container);
