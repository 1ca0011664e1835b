#pragma once
#include <vector>

#include "lib/redis/redis.h"

// Marks jobs as still wanted by a client for the next three minutes. Failures are only logged.
void write_job_keepalives(const redis::Pool& redis, const std::vector<std::string>& job_tokens);
