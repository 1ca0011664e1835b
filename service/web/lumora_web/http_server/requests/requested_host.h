#pragma once
#include <string_view>

#include "lib/http_server/http_server.h"

// Returns the host that the client requested. If a proxy calls this server by another name, it sends that host in a
// header.
std::string_view requested_host(const http::Request& request);
