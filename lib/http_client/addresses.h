#pragma once
#include <sys/socket.h>

namespace http {

// Returns false for loopback, private, link-local, shared and reserved addresses, including IPv4 addresses that are
// embedded in an IPv6 address.
bool is_public_address(const sockaddr* address);

}  // namespace http
