/*
 * Derives all forms of a host from one string, failing if it makes no valid URL.
 */
#include "lib/domains/domain.h"

Result<Domain, UrlError> Domain::from_host(std::string host) {
  auto origin = "https://" + host;
  auto url = TRY(Url::parse(origin));
  return Domain{
      .host = std::move(host), .https_origin = origin, .https_origin_with_slash = origin + "/", .https_url = url};
}
