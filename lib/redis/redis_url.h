#pragma once
#include "lib/url_utils/service_url.h"

namespace redis {

// redis://[user:password@]host:port[/database]
Result<ServiceUrl> parse_redis_url(std::string_view url);

}  // namespace redis
