/*
 * Reports what a running job is doing through a Redis key that expires. The builder connects once
 * at startup, and new_reporter() then gives each job a reporter with the builder's pool and its
 * own key. Without a pool, log_status() does nothing.
 */
#include "lib/jobs_common/job_progress_reporter.h"

#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "lib/redis/redis_url.h"

void JobProgressReporter::log_status(std::string_view status) const {
  if (!redis_pool_) return;
  // SETEX stores the text and its expiry in one step, so a new status replaces the old one and
  // restarts the hour.
  auto stored = redis_pool_->command("SETEX", redis_key_, "3600", status);
  if (!stored) log_warn("Could not report job progress to Redis key {}: {}", redis_key_, stored.error().display());
}

Result<JobProgressReporterBuilder> JobProgressReporterBuilder::from_env() {
  JobProgressReporterBuilder builder;
  auto url = get_env_string_optional("REDIS_FOR_JOB_PROGRESS");
  if (!url) {
    log_warn(
        "Redis for job progress status reports is DISABLED! Users will not see in-flight details of inference "
        "progress.");
    return builder;
  }
  // Parsed separately so that the log line shows only host and port, not the password a URL may
  // hold.
  auto server = TRY(redis::parse_redis_url(*url));
  log_info("Connecting to Redis to use for reporting job progress... redis://{}:{}", server.host, server.port);
  builder.redis_pool_ = TRY(connect_to_redis(*url));
  return builder;
}

JobProgressReporter JobProgressReporterBuilder::new_reporter(KeyOfJob key_of, const std::string& job_token) const {
  JobProgressReporter reporter;
  reporter.redis_pool_ = redis_pool_;
  reporter.redis_key_ = key_of(job_token);
  return reporter;
}

Result<redis::Pool> connect_to_redis(const std::string& url) {
  redis::Pool pool({.url = url, .max_connections = 10});
  TRY(pool.command("PING"));
  return pool;
}
