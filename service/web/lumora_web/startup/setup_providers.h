#pragma once
#include "service/web/lumora_web/state/server_state.h"

// Reads the settings of all third-party APIs. The address of each is a setting, so that it can be replaced by a
// stand-in.
Result<void> setup_providers(ServerState& state);
