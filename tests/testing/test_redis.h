#pragma once
#include "lib/redis/redis.h"

// An empty Redis database for one test, and a pool on it. The server has 1024; they are used in turn.
std::string test_redis_url();
inline redis::Pool test_redis() { return redis::Pool({.url = test_redis_url()}); }
