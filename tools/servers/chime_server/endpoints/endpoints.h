#pragma once
#include "lib/http_server/http_server.h"
#include "tools/servers/chime_server/server_state.h"

// All routes are GET and ask for no login: they only play sounds. None waits for one.
http::Handler build_application(ServerState state);

http::Response root_handler();
