/*
 * Turns header texts and socket addresses into values that can be stored and compared. For the IP
 * address, client_address() picks a text, plain_ip_address() strips its port, brackets and zone,
 * and inet_pton() decides whether the rest is an address. client_key_of_address() strips nothing,
 * so it needs an address that is already plain.
 */
#include "lib/deprecated/http_server_common/request.h"

#include <arpa/inet.h>

#include "lib/text/parse_number.h"
#include "lib/text/text.h"

bool is_readable_header_value(std::string_view value) {
  // Bytes from 128 fail whether char is signed or not: they are either negative or greater than
  // '~'. An empty value passes.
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

static std::string_view without_port(std::string_view text) {
  auto colon = text.rfind(':');
  if (colon == text.npos || !parse_number<uint16_t>(text.substr(colon + 1))) return text;
  auto host = text.substr(0, colon);
  bool is_ipv6_without_brackets = !host.contains('.') && !host.ends_with(']');
  return is_ipv6_without_brackets ? text : host;  // the number is the last part of such an address
}

std::optional<std::string> plain_ip_address(std::string_view text) {
  // The port must go first, because "[2001:db8::1]:443" doesn't end with a bracket before that.
  text = without_port(text);
  if (text.starts_with('[') && text.ends_with(']')) text = text.substr(1, text.size() - 2);
  std::string address(text.substr(0, text.find('%')));
  in6_addr bytes;
  char plain[INET6_ADDRSTRLEN];
  if (inet_pton(AF_INET, address.c_str(), &bytes) == 1) return address;
  if (inet_pton(AF_INET6, address.c_str(), &bytes) != 1) return std::nullopt;
  // The last four of the 16 bytes are the IPv4 address: ::ffff:0312:0c3f ends with 03 12 0c 3f,
  // which gives 3.18.12.63.
  if (IN6_IS_ADDR_V4MAPPED(&bytes)) return inet_ntop(AF_INET, bytes.s6_addr + 12, plain, sizeof plain);
  return inet_ntop(AF_INET6, &bytes, plain, sizeof plain);
}

static std::string_view client_address(const http::Request& request) {
  for (auto name : {"X-Forwarded-For", "Forwarded"}) {
    auto value = request.header(name);
    if (!value || !is_readable_header_value(*value)) continue;
    // A header with nothing but commas and spaces has no entries, so the next source gets its
    // turn.
    if (auto entries = comma_separated(*value); !entries.empty()) return entries.front();
  }
  return request.peer_address;
}

std::string get_request_ip(const http::Request& request) {
  auto address = client_address(request);
  return plain_ip_address(address).value_or(std::string(address.substr(0, 255)));
}

std::string client_key_of_address(const std::string& ip_address) {
  in6_addr address;
  char text[INET6_ADDRSTRLEN];
  if (inet_pton(AF_INET6, ip_address.c_str(), &address) != 1) return ip_address;
  // This must precede the zeroing below, which would turn every such address into ::/64 and count
  // all these clients as one.
  if (IN6_IS_ADDR_V4MAPPED(&address)) return inet_ntop(AF_INET, address.s6_addr + 12, text, sizeof text);
  // Clears the lower 64 bits: 2001:db8:1:2::7 becomes 2001:db8:1:2::/64.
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
