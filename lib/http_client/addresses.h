#pragma once
#include <sys/socket.h>

namespace http {

// False for loopback, private, link-local, shared and reserved addresses, also where IPv6 wraps an IPv4 address.
bool is_public_address(const sockaddr* address);

}  // namespace http
