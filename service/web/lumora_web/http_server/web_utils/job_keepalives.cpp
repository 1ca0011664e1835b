/*
 * Sets one expiring Redis key per job, all in a single pipeline, to save a round trip for each
 * job.
 */
#include "service/web/lumora_web/http_server/web_utils/job_keepalives.h"

#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/log/log.h"

void write_job_keepalives(const redis::Pool& redis, const std::vector<std::string>& job_tokens) {
  if (job_tokens.empty()) return;
  std::vector<std::vector<std::string>> commands;
  // SETEX also replaces the expiry of an existing key, so each call restarts the 180 seconds.
  for (const auto& token : job_tokens)
    commands.push_back({"SETEX", RedisKeys::generic_inference_keepalive(token), "180", "1"});
  auto written = redis.pipeline(commands);
  if (written) return;
  bool refused = written.error().kind == redis::RedisError::Kind::Refused;
  log_error("redis {}error writing job keepalives: {}", refused ? "" : "pool ", written.error().message);
}
