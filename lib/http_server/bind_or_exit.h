#pragma once
#include "lib/http_server/http_server.h"

namespace http {

// For programs that are nothing without their server: an address that can't be had ends the process with status 1.
Server bind_or_exit(ServerSettings settings, Handler handler);

}  // namespace http
