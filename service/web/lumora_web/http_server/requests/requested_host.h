#pragma once
#include <string_view>

#include "lib/http_server/http_server.h"

// The host that the client asked for: proxies tell it when they ask this server by another name.
std::string_view requested_host(const http::Request& request);
