#include "lib/url_utils/service_url.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <poll.h>

#include <boost/url.hpp>
#include <charconv>

// Doesn't name an unknown option, because it may be the rest of a password that contains a "?".
static Result<std::map<std::string, std::string>> options_of(const boost::urls::url_view& url,
                                                             const std::vector<std::string_view>& known) {
  std::map<std::string, std::string> options;
  if (url.encoded_query().empty()) return options;
  if (known.empty()) return fail("the URL must not have options");
  for (auto option : url.encoded_params()) {
    std::string name = option.key.decode();
    if (std::ranges::find(known, name) == known.end())
      return fail(fmt::format("the URL has an option other than {}", fmt::join(known, " and ")));
    if (!options.emplace(name, option.value.decode()).second) return fail(fmt::format("the URL has {} twice", name));
  }
  return options;
}

Result<ServiceUrl> parse_service_url(std::string_view url, std::string_view scheme, uint16_t default_port,
                                     const std::vector<std::string_view>& known_options) {
  auto parsed = boost::urls::parse_uri(url);
  if (!parsed) return fail(fmt::format("not a URL: {}", parsed.error().message()));
  if (parsed->scheme() != scheme) return fail(fmt::format("the URL does not begin with {}://", scheme));
  if (parsed->host().empty()) return fail("the URL has no host");
  std::string_view digits = parsed->port();
  uint16_t port = default_port;
  auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), port);
  std::string path = parsed->path();
  // The library reads "host:33o6/name" as port 33 and the path "o6/name".
  bool is_whole = path.empty() || path.starts_with('/');
  if (!is_whole || (!digits.empty() && (error != std::errc() || port == 0))) return fail("the URL's port is invalid");
  if (parsed->has_fragment()) return fail("a \"#\" in the URL must be written as %23");
  auto options = TRY(options_of(*parsed, known_options));
  return ServiceUrl{.user = parsed->user(),
                    .password = parsed->password(),
                    .host = parsed->host_address(),
                    .port = port,
                    .path = path.empty() ? path : path.substr(1),
                    .options = std::move(options)};
}

std::vector<std::string> addresses_of(const std::string& host) {
  in6_addr ignored;
  if (inet_pton(AF_INET, host.c_str(), &ignored) == 1 || inet_pton(AF_INET6, host.c_str(), &ignored) == 1)
    return {host};
  return runtime::offload([&] {
    std::vector<std::string> addresses;
    addrinfo hints{}, *found = nullptr;
    hints.ai_socktype = SOCK_STREAM;
    if (getaddrinfo(host.c_str(), nullptr, &hints, &found) != 0) return addresses;
    for (auto* entry = found; entry; entry = entry->ai_next) {
      char text[NI_MAXHOST];
      if (getnameinfo(entry->ai_addr, entry->ai_addrlen, text, sizeof text, nullptr, 0, NI_NUMERICHOST) == 0)
        addresses.emplace_back(text);
    }
    freeaddrinfo(found);
    return addresses;
  });
}

bool wait_for_connection(int socket, size_t untried_addresses, runtime::Deadline deadline) {
  auto now = runtime::Clock::now();
  auto end_of_share = now + (deadline - now) / static_cast<int64_t>(untried_addresses);
  pollfd state{socket, POLLOUT, 0};
  while (poll(&state, 1, 0) <= 0)
    if (!runtime::wait_for(socket, runtime::Event::Writable, end_of_share)) return false;
  return true;
}
