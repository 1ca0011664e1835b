#pragma once
#include "lib/http_server/http_server.h"

namespace http {

// Logs one info line per request, except for the silent paths. The format may contain these codes, which become "-" if
// the value is missing:
//   %{NAME}i  a request header        %r  the request line       %b  bytes of the response's body
//   %{NAME}e  a variable of the       %s  the status             %T  seconds it took
//             environment             %a  the client's address   %{trace_id}xi  the trace id
Middleware access_log(std::string_view format, std::vector<std::string_view> silent_paths = {});

}  // namespace http
