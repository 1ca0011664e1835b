#pragma once
#include "lib/http_server/http_server.h"
#include "tools/servers/chime_server/server_state.h"

// All routes are GET and need no login, because they only play sounds. None of them waits until a sound has ended.
http::Handler build_application(ServerState state);

http::Response root_handler();
