#include "lib/url/service_url.h"

#include <boost/url.hpp>

Result<ServiceUrl> parse_service_url(std::string_view url, std::string_view scheme, uint16_t default_port) {
  auto parsed = boost::urls::parse_uri(url);
  if (!parsed) return fail(fmt::format("not a URL: {}", parsed.error().message()));
  if (parsed->scheme() != scheme) return fail(fmt::format("the URL does not begin with {}://", scheme));
  if (parsed->host().empty()) return fail("the URL names no host");
  if (parsed->has_port() && !parsed->port_number()) return fail("the URL's port is not a port number");
  std::string path = parsed->path();
  return ServiceUrl{.user = parsed->user(),
                    .password = parsed->password(),
                    .host = parsed->host_address(),
                    .port = parsed->port_number() ? parsed->port_number() : default_port,
                    .path = path.starts_with('/') ? path.substr(1) : path};
}
