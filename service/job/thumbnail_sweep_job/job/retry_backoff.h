#pragma once
// Remembers which media files have failed, and when each may be tried again. The delay doubles with every failure in a
// row. This class is thread-safe.
#include <mutex>
#include <unordered_map>

#include "lib/runtime/runtime.h"

class RetryBackoff {
 public:
  using Instant = runtime::Clock::time_point;
  struct Limits {
    size_t capacity;  // beyond this, the file whose last attempt is the oldest is forgotten
    std::chrono::milliseconds initial_delay, max_delay;  // at most a day
  };
  struct Retry {
    std::chrono::milliseconds delay;
    uint32_t failed_attempts;
  };

  explicit RetryBackoff(Limits limits) : limits_(limits) {}

  Retry record_failure(int64_t id, Instant now);
  // Records that a file takes long. This isn't a failure: the file may be tried again immediately, but after all
  // others.
  Retry record_taking_long(int64_t id, const std::string& client, Instant now);
  void record_success(int64_t id);

  bool is_new(int64_t id) const;
  bool is_due(int64_t id, Instant now) const;
  // Returns true if a file that was tried before is due. After that, it isn't due again until its outcome is recorded,
  // so that only one thread processes it.
  bool take_if_due(int64_t id, Instant now);
  uint32_t failed_attempts(int64_t id) const;
  bool has_one_taking_long(const std::string& client) const;  // true if a slow file of this client isn't done yet

 private:
  struct Attempts {
    Instant last_at, next_at;
    uint32_t failed = 0;
    std::optional<std::string> client;  // only set for files that take long
  };
  Attempts& attempts_of(int64_t id);

  const Limits limits_;
  mutable std::mutex mutex_;
  std::unordered_map<int64_t, Attempts> attempts_;
};
