#pragma once
// What a running job is doing, in a few words for the user: kept in Redis for an hour.
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/redis/redis.h"

class JobProgressReporter {
 public:
  // The text only informs: when Redis doesn't take it, that is logged and the job goes on.
  void log_status(std::string_view status) const;

 private:
  friend class JobProgressReporterBuilder;
  std::optional<redis::Pool> redis_pool_;
  std::string redis_key_;
};

class JobProgressReporterBuilder {
 public:
  // Without REDIS_FOR_JOB_PROGRESS the reporters store nothing.
  static Result<JobProgressReporterBuilder> from_env();

  // For a job of any kind, by the RedisKeys::..._extra_status_info of that kind.
  using KeyOfJob = std::string (*)(const std::string& job_token);
  JobProgressReporter new_reporter(KeyOfJob key_of, const std::string& job_token) const;
  JobProgressReporter new_tts_inference(const std::string& job_token) const {
    return new_reporter(RedisKeys::tts_inference_extra_status_info, job_token);
  }

 private:
  std::optional<redis::Pool> redis_pool_;
};

// For the start of a worker: a wrong address or password is found out at once.
Result<redis::Pool> connect_to_redis(const std::string& url);
