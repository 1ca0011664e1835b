#include "lib/deprecated/http_server_common/request.h"

#include <arpa/inet.h>

#include "lib/text/text.h"

bool is_readable_header_value(std::string_view value) {
  return std::ranges::all_of(value, [](char c) { return c == '\t' || (c >= ' ' && c <= '~'); });
}

std::optional<std::string> get_request_header_optional(const http::Request& request, std::string_view name) {
  auto value = request.header(name);
  if (!value || !is_readable_header_value(*value)) return std::nullopt;
  return std::string(*value);
}

std::optional<std::string> get_request_user_agent(const http::Request& request) {
  return get_request_header_optional(request, "User-Agent");
}

std::optional<std::string> get_request_host(const http::Request& request) {
  return get_request_header_optional(request, "Host");
}

// The peer address includes the port: "10.0.0.7:51200" or "[2001:db8::7]:51200".
std::string_view get_peer_ip(const http::Request& request) {
  std::string_view peer = request.peer_address;
  if (peer.starts_with('[')) return peer.substr(1, std::min(peer.find(']'), peer.size()) - 1);
  return peer.substr(0, peer.find(':'));
}

static std::string_view client_address(const http::Request& request) {
  for (auto name : {"X-Forwarded-For", "Forwarded"}) {
    auto value = request.header(name);
    if (!value || !is_readable_header_value(*value)) continue;
    if (auto entries = comma_separated(*value); !entries.empty()) return entries.front();
  }
  return get_peer_ip(request);
}

std::string get_request_ip(const http::Request& request) { return std::string(client_address(request).substr(0, 255)); }

std::string client_key_of_address(const std::string& ip_address) {
  in6_addr address;
  char text[INET6_ADDRSTRLEN];
  if (inet_pton(AF_INET6, ip_address.c_str(), &address) != 1) return ip_address;
  if (IN6_IS_ADDR_V4MAPPED(&address)) return inet_ntop(AF_INET, address.s6_addr + 12, text, sizeof text);
  std::fill_n(address.s6_addr + 8, 8, 0);
  return fmt::format("{}/64", inet_ntop(AF_INET6, &address, text, sizeof text));
}

Result<std::optional<Url>, UrlError> get_request_origin_uri(const http::Request& request) {
  auto origin = request.header("Origin");
  if (!origin || origin->empty()) return std::nullopt;
  if (!is_readable_header_value(*origin))
    return fail(UrlError{"the Origin header contains characters other than visible ASCII"});
  return TRY(Url::parse_without_scheme(*origin));  // a browser may also send the bare word "null"
}
