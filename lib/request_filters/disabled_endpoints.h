#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "lib/http_server/http_server.h"

// Responds with 503 at endpoints that operators have disabled. An entry looks like a route, for example
// "POST /v1/folders/{folder_token}". Without a method, it applies to all methods except HEAD and OPTIONS.
Result<http::Middleware> disabled_endpoint_filter(const std::vector<std::string>& entries);
Result<http::Middleware> read_disabled_endpoint_filter(const std::filesystem::path& list_file);
