/*
 * Keeps one entry for each file that failed or takes long, and derives from it whether the file is
 * new, due or being retried. An entry is created by the first recorded failure or postponement,
 * and is removed by a success or when its place is needed. Every public method locks the mutex for
 * its whole duration.
 */
#include "service/job/thumbnail_sweep_job/job/retry_backoff.h"

// The caller must hold the mutex. The capacity must be at least 1, because an empty map has no
// oldest entry to erase.
RetryBackoff::Attempts& RetryBackoff::attempts_of(int64_t id) {
  if (!attempts_.contains(id) && attempts_.size() >= limits_.capacity)
    attempts_.erase(std::ranges::min_element(attempts_, {}, [](auto& entry) { return entry.second.last_at; }));
  return attempts_[id];
}

RetryBackoff::Retry RetryBackoff::record_failure(int64_t id, Instant now) {
  std::lock_guard lock(mutex_);
  Attempts& attempts = attempts_of(id);
  if (attempts.failed < UINT32_MAX) ++attempts.failed;
  // The count is at least 1 here. The third failure gives 2 doublings, so 30 s become 120 s. With
  // 31 doublings, even a day in milliseconds still fits into 64 bits.
  auto doublings = std::min(attempts.failed - 1, 31u);
  auto delay = std::min(limits_.initial_delay * (int64_t(1) << doublings), limits_.max_delay);
  attempts.last_at = now;
  attempts.next_at = now + delay;
  return {delay, attempts.failed};
}

RetryBackoff::Retry RetryBackoff::record_taking_long(int64_t id, const std::string& client, Instant now) {
  std::lock_guard lock(mutex_);
  Attempts& attempts = attempts_of(id);
  attempts.last_at = attempts.next_at = now;
  attempts.client = client;
  return {{}, attempts.failed};
}

void RetryBackoff::record_success(int64_t id) {
  std::lock_guard lock(mutex_);
  attempts_.erase(id);
}

bool RetryBackoff::is_new(int64_t id) const {
  std::lock_guard lock(mutex_);
  return !attempts_.contains(id);
}

bool RetryBackoff::is_due(int64_t id, Instant now) const {
  std::lock_guard lock(mutex_);
  auto found = attempts_.find(id);
  return found == attempts_.end() || now >= found->second.next_at;
}

bool RetryBackoff::take_if_due(int64_t id, Instant now) {
  std::lock_guard lock(mutex_);
  auto found = attempts_.find(id);
  if (found == attempts_.end() || now < found->second.next_at) return false;
  // Makes the file not due for every thread until the next recorded outcome replaces or removes
  // this time.
  found->second.next_at = Instant::max();
  return true;
}

uint32_t RetryBackoff::failed_attempts(int64_t id) const {
  std::lock_guard lock(mutex_);
  auto found = attempts_.find(id);
  return found == attempts_.end() ? 0 : found->second.failed;
}

bool RetryBackoff::has_one_taking_long(const std::string& client) const {
  std::lock_guard lock(mutex_);
  return std::ranges::any_of(attempts_, [&](const auto& entry) { return entry.second.client == client; });
}
