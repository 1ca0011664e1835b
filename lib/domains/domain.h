#pragma once
#include <string>

#include "lib/url_utils/url.h"

// A host that links point to, in the forms that are needed to build links.
struct Domain {
  std::string host;
  std::string https_origin;             // https://example.com
  std::string https_origin_with_slash;  // https://example.com/
  Url https_url;                        // the same, parsed

  static Result<Domain, UrlError> from_host(std::string host);
};
