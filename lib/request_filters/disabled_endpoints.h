#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "lib/http_server/http_server.h"

// Endpoints that operators have switched off answer 503. An entry reads as a route does, for example
// "POST /v1/folders/{folder_token}"; without a method it means all of them.
Result<http::Middleware> disabled_endpoint_filter(const std::vector<std::string>& entries);
Result<http::Middleware> read_disabled_endpoint_filter(const std::filesystem::path& list_file);
