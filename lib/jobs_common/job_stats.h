#pragma once
// How a worker fares: it counts, its health endpoint reads.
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

// A shared handle; copies count together. Each operation gives the figures as they stand after it.
class JobStats {
 public:
  SuccessAndFailureStats increment_success_count() const;
  SuccessAndFailureStats increment_failure_count() const;
  // For when all is well again though nothing was there to succeed with: the worker would look ill until then.
  void forget_failures() const;
  SuccessAndFailureStats get_status() const;

 private:
  struct Shared {
    std::mutex mutex;
    SuccessAndFailureStats stats;
  };
  std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
};
