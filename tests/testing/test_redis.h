#pragma once
#include "lib/redis/redis.h"

// Returns the URL of an empty Redis database for one test. The server has 1024 databases, which are used in turn.
std::string test_redis_url();
inline redis::Pool test_redis() { return redis::Pool({.url = test_redis_url()}); }
