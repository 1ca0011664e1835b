/*
 * Parses a Redis URL with the general parser for services, and adds the expected form to its
 * errors.
 */
#include "lib/redis/redis_url.h"

namespace redis {

static std::unexpected<Error> unusable(std::string_view reason) {
  return fail(fmt::format("{}; expected redis://[user:password@]host:port[/database]", reason));
}

Result<ServiceUrl> parse_redis_url(std::string_view url) {
  auto server = parse_service_url(url, "redis", 6379);
  if (!server) return unusable(server.error().message());
  // An empty path passes, and signing in then selects no database.
  if (server->path.find_first_not_of("0123456789") != server->path.npos)
    return unusable("the URL's database is not a number");
  return server;
}

}  // namespace redis
