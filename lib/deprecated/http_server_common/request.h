#pragma once
// What a request tells about its sender. Nothing here fails unless it says so, and none of it is proof: every header is
// the client's word. A header with other bytes than visible ASCII and tabs counts as absent.
#include <optional>
#include <string>
#include <string_view>

#include "lib/http_server/http_server.h"
#include "lib/url_utils/url.h"

bool is_readable_header_value(std::string_view value);

std::optional<std::string> get_request_header_optional(const http::Request& request, std::string_view name);
std::optional<std::string> get_request_user_agent(const http::Request& request);
std::optional<std::string> get_request_host(const http::Request& request);  // as sent, port included

// The first address that X-Forwarded-For or Forwarded names, else the connection's. The text need not be an address; it
// is cut to the 255 characters that the database keeps.
std::string get_request_ip(const http::Request& request);
// What counts as one client where calls or shares are counted: the /64 of an IPv6 address, for whoever has one address
// has them all. Any other text stays as it is.
std::string client_key_of_address(const std::string& ip_address);
// The connection's own, which a proxy may hold.
std::string_view get_peer_ip(const http::Request& request);

// None without an Origin; an error when it can't be read.
Result<std::optional<Url>, UrlError> get_request_origin_uri(const http::Request& request);
