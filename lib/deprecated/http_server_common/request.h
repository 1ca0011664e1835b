#pragma once
// Functions that return what a request says about its sender. Don't trust headers: a client can send any text. A header
// counts as absent if it contains bytes other than printable ASCII and tabs.
#include <optional>
#include <string>
#include <string_view>

#include "lib/http_server/http_server.h"
#include "lib/url_utils/url.h"

bool is_readable_header_value(std::string_view value);

std::optional<std::string> get_request_header_optional(const http::Request& request, std::string_view name);
std::optional<std::string> get_request_user_agent(const http::Request& request);
std::optional<std::string> get_request_host(const http::Request& request);  // as sent, including the port

// Returns an IP address in its short form, without a port, brackets or a zone. An IPv4 address that is written as IPv6
// becomes IPv4. Returns nullopt if the text is not an address.
std::optional<std::string> plain_ip_address(std::string_view text);
// Returns the first entry of X-Forwarded-For or Forwarded, or else the address of the connection, as a plain address.
// Proxies write addresses in different forms. An entry that is not an address may be any text. It is cut off at 255
// characters, which is what the database column holds.
std::string get_request_ip(const http::Request& request);
// Returns the key under which calls and resources are counted for one client. For an IPv6 address this is its /64
// network, because a client usually has all addresses of its network. An IPv4 address that is written as IPv6 becomes
// IPv4. Any other text stays as it is.
std::string client_key_of_address(const std::string& ip_address);

// Returns nullopt if the Origin header is missing or empty, and an error if it is not a URL.
Result<std::optional<Url>, UrlError> get_request_origin_uri(const http::Request& request);
