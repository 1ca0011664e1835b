#pragma once
// The URL of a database or cache in a setting: scheme://user:password@host:port/path?option=value
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "lib/result/result.h"
#include "lib/runtime/runtime.h"

struct ServiceUrl {
  std::string user, password, host;
  uint16_t port = 0;
  std::string path;  // without the slash at its start
  std::map<std::string, std::string> options;
};

// Decodes percent-encoded parts. Fails if a part would have no effect, such as an unknown option. Error messages never
// contain the URL, because it may contain a password.
Result<ServiceUrl> parse_service_url(std::string_view url, std::string_view scheme, uint16_t default_port,
                                     const std::vector<std::string_view>& known_options = {});

// Returns the host's IP addresses in the order in which to try them, or an empty list if the host is unknown. Doesn't
// block the event loop.
std::vector<std::string> addresses_of(const std::string& host);

// Waits until the attempt to connect to one of a host's addresses has succeeded or failed. Returns false if it takes
// more than an equal share of the time, so that an address that doesn't respond leaves enough for the others.
// `untried_addresses` includes this one.
bool wait_for_connection(int socket, size_t untried_addresses, runtime::Deadline deadline);
