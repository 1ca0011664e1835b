#pragma once
// Which media files have been tried in vain, and when each may be tried again: the delay doubles with every failure in
// a row. Any thread may use it.
#include <mutex>
#include <unordered_map>

#include "lib/runtime/runtime.h"

class RetryBackoff {
 public:
  using Instant = runtime::Clock::time_point;
  struct Limits {
    size_t capacity;  // of more files the one that was tried longest ago is forgotten
    std::chrono::milliseconds initial_delay, max_delay;  // a day at most
  };
  struct Retry {
    std::chrono::milliseconds delay;
    uint32_t failed_attempts;
  };

  explicit RetryBackoff(Limits limits) : limits_(limits) {}

  Retry record_failure(int64_t id, Instant now);
  // No failure: it takes long, and may go on at once, but behind all others.
  Retry record_taking_long(int64_t id, const std::string& client, Instant now);
  void record_success(int64_t id);

  bool is_new(int64_t id) const;
  bool is_due(int64_t id, Instant now) const;
  // For a file that isn't new. If it is due, nobody else gets it until its outcome is recorded.
  bool take_if_due(int64_t id, Instant now);
  uint32_t failed_attempts(int64_t id) const;
  bool has_one_taking_long(const std::string& client) const;  // a file of this client that isn't done yet

 private:
  struct Attempts {
    Instant last_at, next_at;
    uint32_t failed = 0;
    std::optional<std::string> client;  // of those that take long
  };
  Attempts& attempts_of(int64_t id);

  const Limits limits_;
  mutable std::mutex mutex_;
  std::unordered_map<int64_t, Attempts> attempts_;
};
