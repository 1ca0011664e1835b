#pragma once
#include "lib/http_server/http_server.h"

namespace http {

// Creates a server at the address in the settings. If the address can't be bound, ends the process with status 1.
Server bind_or_exit(ServerSettings settings, Handler handler);

}  // namespace http
