#include "tests/testing/two_addresses.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "lib/url_utils/service_url.h"

static constexpr std::string_view host_with_two_addresses = "two-addresses.test";

// Replaces the system's function in all test programs.
extern "C" int getaddrinfo(const char* host, const char* service, const addrinfo* hints, addrinfo** found) {
  static const auto of_system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  if (!host || host != host_with_two_addresses) return of_system(host, service, hints, found);
  if (int error = of_system("127.0.0.2", service, hints, found)) return error;
  while (*found) found = &(*found)->ai_next;
  return of_system("127.0.0.1", service, hints, found);
}

std::string with_two_addresses(std::string url) {
  constexpr std::string_view address = "127.0.0.1";
  return url.replace(url.find(address), address.size(), host_with_two_addresses);
}

DeadAddress::DeadAddress(const std::string& url)
    : listener_(socket(AF_INET, SOCK_STREAM, 0)), client_(socket(AF_INET, SOCK_STREAM, 0)) {
  auto port = parse_service_url(url, url.substr(0, url.find(':')), 0).value().port;
  sockaddr_in address{
      .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK + 1)}, .sin_zero = {}};
  auto* any_address = reinterpret_cast<sockaddr*>(&address);
  EXPECT_EQ(bind(listener_, any_address, sizeof address), 0);
  // The queue has room for one connection. The system ignores attempts to open more.
  EXPECT_EQ(listen(listener_, 0), 0);
  EXPECT_EQ(connect(client_, any_address, sizeof address), 0);
}

DeadAddress::~DeadAddress() {
  close(client_);
  close(listener_);
}
