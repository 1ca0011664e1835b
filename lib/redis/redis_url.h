#pragma once
#include "lib/url_utils/service_url.h"

namespace redis {

// Parses the URL of a server: redis://[user:password@]host:port[/database]
Result<ServiceUrl> parse_redis_url(std::string_view url);

}  // namespace redis
