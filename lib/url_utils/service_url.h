#pragma once
// The address of a database or cache as settings give it: scheme://user:password@host:port/path?option=value
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "lib/result/result.h"

struct ServiceUrl {
  std::string user, password, host;
  uint16_t port = 0;
  std::string path;  // without its slash
  std::map<std::string, std::string> options;
};

// Percent-encoded parts are decoded. What would have no effect, such as an unknown option, is refused. The messages
// never show the URL, for it may hold a password.
Result<ServiceUrl> parse_service_url(std::string_view url, std::string_view scheme, uint16_t default_port,
                                     const std::vector<std::string_view>& known_options = {});

// The host's addresses as numbers, in the order to try them; none for an unknown host. The event loop goes on
// meanwhile.
std::vector<std::string> addresses_of(const std::string& host);
