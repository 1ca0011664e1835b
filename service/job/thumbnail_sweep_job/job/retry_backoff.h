#pragma once
// Which media files have failed, and when each may be tried again: the delay doubles with every failure in a row.
#include <unordered_map>

#include "lib/runtime/runtime.h"

class RetryBackoff {
 public:
  using Instant = runtime::Clock::time_point;
  struct Limits {
    size_t capacity;                                     // of more files the one that failed longest ago is forgotten
    std::chrono::milliseconds initial_delay, max_delay;  // a day at most
  };
  struct Retry {
    std::chrono::milliseconds delay;
    uint32_t failed_attempts;
  };

  explicit RetryBackoff(Limits limits) : limits_(limits) {}

  Retry record_failure(int64_t id, Instant now);
  void record_success(int64_t id) { failures_.erase(id); }
  bool has_failed(int64_t id) const { return failures_.contains(id); }
  bool is_due(int64_t id, Instant now) const { return !has_failed(id) || now >= failures_.at(id).next_attempt_at; }

 private:
  struct Failure {
    Instant last_failure_at, next_attempt_at;
    uint32_t failed_attempts = 0;
  };
  Limits limits_;
  std::unordered_map<int64_t, Failure> failures_;
};
