#pragma once
#include "service/web/lumora_web/state/server_state.h"

// Fills in how the outside services are reached. Each one's address is a setting, so that something else can stand in.
Result<void> setup_providers(ServerState& state);
