/*
 * Maps the API host of a request to the URL of its front end. from_setting() fills the map once,
 * and each redirect looks the request's host up in it. Hosts that are not in the map are errors,
 * except localhost with a port outside of production.
 */
#include "lib/domains/third_party_url_redirector.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/text/parse_number.h"
#include "lib/text/text.h"

Result<ThirdPartyUrlRedirector> ThirdPartyUrlRedirector::from_setting(std::string_view front_ends_by_api_host) {
  ThirdPartyUrlRedirector redirector;
  for (auto entry : comma_separated(front_ends_by_api_host)) {
    auto equals = entry.find('=');
    if (equals == entry.npos)
      return fail("an entry of FRONT_ENDS_BY_API_HOST is not of the form API_HOST=FRONT_END_URL: " +
                  quoted_text(entry));
    // The split is at the first '=', so a URL may contain more of them. If an API host is listed
    // twice, emplace() keeps the first entry.
    redirector.front_ends_.emplace(trim(entry.substr(0, equals)), trim(entry.substr(equals + 1)));
  }
  return redirector;
}

static Result<std::string> local_front_end(std::string_view api_port) {
  auto port = parse_number<uint16_t>(api_port);
  if (!port) return fail("invalid port: " + std::string(api_port));
  return fmt::format("http://localhost:{}", *port + 1000);
}

Result<std::string> ThirdPartyUrlRedirector::frontend_redirect_url_for_path(ServerEnvironment environment,
                                                                            const http::Request& request,
                                                                            std::string_view path) const {
  constexpr std::string_view localhost = "localhost:";
  auto host = get_request_host(request);
  if (!host) return fail("request has no host");
  // The map comes before the check of the environment, so configured hosts work in development
  // too.
  if (auto found = front_ends_.find(*host); found != front_ends_.end()) return found->second + std::string(path);
  if (environment == ServerEnvironment::Production)
    return fail(fmt::format("invalid environment and hostname: {}, {}", variant_name(environment), *host));
  if (!host->starts_with(localhost)) return fail("invalid development hostname: " + *host);
  return TRY(local_front_end(std::string_view(*host).substr(localhost.size()))) + std::string(path);
}
