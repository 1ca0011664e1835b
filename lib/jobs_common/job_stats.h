#pragma once
// Counts the successes and failures of a worker, for its health endpoint.
#include <memory>
#include <mutex>

#include "lib/reflect/type.h"

struct JobDetail {
  std::string job_token;
  DateTime job_started_at;
};

struct SuccessAndFailureStats {
  uint64_t total_success_count = 0, total_failure_count = 0;
  uint64_t consecutive_success_count = 0, consecutive_failure_count = 0;
  std::optional<JobDetail> maybe_current_job;
};

// A shared handle: all copies have the same counters. The functions return the counters after the change.
class JobStats {
 public:
  SuccessAndFailureStats increment_success_count() const;
  SuccessAndFailureStats increment_failure_count() const;
  // Resets the number of consecutive failures. Call this when the worker runs normally again but has no job that could
  // succeed. Otherwise, it would look unhealthy until the next job.
  void forget_failures() const;
  SuccessAndFailureStats get_status() const;

 private:
  struct Shared {
    std::mutex mutex;
    SuccessAndFailureStats stats;
  };
  std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
};
