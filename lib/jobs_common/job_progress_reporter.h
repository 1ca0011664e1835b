#pragma once
// Stores a short text that tells the user what a running job is doing. Redis keeps it for an hour.
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/redis/redis.h"

class JobProgressReporter {
 public:
  // If Redis fails, this is only logged, because the job can go on without the text.
  void log_status(std::string_view status) const;

 private:
  friend class JobProgressReporterBuilder;
  std::optional<redis::Pool> redis_pool_;
  std::string redis_key_;
};

class JobProgressReporterBuilder {
 public:
  // If REDIS_FOR_JOB_PROGRESS is not set, the reporters store nothing.
  static Result<JobProgressReporterBuilder> from_env();

  // A function that returns the Redis key for a job. There is one per kind of job: RedisKeys::..._extra_status_info.
  using KeyOfJob = std::string (*)(const std::string& job_token);
  JobProgressReporter new_reporter(KeyOfJob key_of, const std::string& job_token) const;
  JobProgressReporter new_tts_inference(const std::string& job_token) const {
    return new_reporter(RedisKeys::tts_inference_extra_status_info, job_token);
  }

 private:
  std::optional<redis::Pool> redis_pool_;
};

// Connects at once, so that a worker with a wrong address or password fails when it starts.
Result<redis::Pool> connect_to_redis(const std::string& url);
