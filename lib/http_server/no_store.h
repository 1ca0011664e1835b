#pragma once
#include "lib/http_server/http_server.h"

namespace http {

// Adds "Cache-Control: no-store" to responses to GET requests that have no such header. Otherwise, browsers would store
// them, and show old data after the back button or a restart.
Middleware no_store();

}  // namespace http
