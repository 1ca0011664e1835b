#include "lib/http_client/addresses.h"

#include <netinet/in.h>

namespace http {

namespace {

struct Network {
  uint8_t bytes[16];
  int bits;
};

constexpr Network not_public_v4[] = {
    {{0}, 8},           // this network
    {{10}, 8},          // private
    {{100, 64}, 10},    // shared by carriers
    {{127}, 8},         // loopback
    {{169, 254}, 16},   // link-local; metadata services of clouds
    {{172, 16}, 12},    // private
    {{192, 0, 0}, 24},  // protocol assignments
    {{192, 0, 2}, 24},  // documentation
    {{192, 168}, 16},   // private
    {{198, 18}, 15},    // benchmarks
    {{198, 51, 100}, 24},
    {{203, 0, 113}, 24},
    {{224}, 3},  // multicast, reserved, broadcast
};

constexpr Network public_v6 = {{0x20}, 3};  // all global unicast addresses
constexpr Network not_public_v6[] = {
    {{0x20, 0x01, 0x00}, 23},        // protocol assignments, Teredo
    {{0x20, 0x01, 0x0d, 0xb8}, 32},  // documentation
    {{0x3f, 0xff}, 20},
};

// An IPv6 network whose addresses contain an IPv4 address at this offset.
struct Wrapping {
  Network network;
  int offset;
};
constexpr Wrapping wrappings[] = {
    {{{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xff, 0xff}, 96}, 12},  // IPv4-mapped
    {{{0x00, 0x64, 0xff, 0x9b}, 96}, 12},                    // NAT64
    {{{0x20, 0x02}, 16}, 2},                                 // 6to4
};

bool is_in(const Network& network, const uint8_t* address) {
  int whole = network.bits / 8, rest = network.bits % 8;
  if (memcmp(network.bytes, address, whole) != 0) return false;
  return rest == 0 || (network.bytes[whole] ^ address[whole]) >> (8 - rest) == 0;
}

bool is_public_v4(const uint8_t* address) {
  return std::ranges::none_of(not_public_v4, [&](const Network& network) { return is_in(network, address); });
}

bool is_public_v6(const uint8_t* address) {
  for (const Wrapping& wrapping : wrappings)
    if (is_in(wrapping.network, address)) return is_public_v4(address + wrapping.offset);
  return is_in(public_v6, address) &&
         std::ranges::none_of(not_public_v6, [&](const Network& network) { return is_in(network, address); });
}

}  // namespace

bool is_public_address(const sockaddr* address) {
  if (address->sa_family == AF_INET)
    return is_public_v4(reinterpret_cast<const uint8_t*>(&reinterpret_cast<const sockaddr_in*>(address)->sin_addr));
  if (address->sa_family == AF_INET6)
    return is_public_v6(reinterpret_cast<const sockaddr_in6*>(address)->sin6_addr.s6_addr);
  return false;
}

}  // namespace http
