#include "tests/testing/test_redis.h"

#include "tests/testing/test_database.h"

std::string test_redis_url() {
  const char* url = std::getenv("REDIS_0_URL");
  if (!url) throw std::runtime_error("REDIS_0_URL is not set; ./dev test and ./dev exec set it");
  redis::Pool server({.url = url});
  auto databases = std::stoll(must(server.command("CONFIG", "GET", "databases")).list.at(1).string);
  auto turn = must(server.command("INCR", "test_databases")).integer;
  auto own = fmt::format("{}/{}", url, 1 + turn % (databases - 1));  // the first one is shared
  must(redis::Pool({.url = own}).command("FLUSHDB"));
  return own;
}
