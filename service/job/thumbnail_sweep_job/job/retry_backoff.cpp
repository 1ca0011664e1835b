#include "service/job/thumbnail_sweep_job/job/retry_backoff.h"

RetryBackoff::Retry RetryBackoff::record_failure(int64_t id, Instant now) {
  if (!has_failed(id) && failures_.size() >= limits_.capacity)
    failures_.erase(std::ranges::min_element(failures_, {}, [](auto& entry) { return entry.second.last_failure_at; }));

  Failure& failure = failures_[id];
  if (failure.failed_attempts < UINT32_MAX) ++failure.failed_attempts;
  auto doublings = std::min(failure.failed_attempts - 1, 31u);
  auto delay = std::min(limits_.initial_delay * (int64_t(1) << doublings), limits_.max_delay);
  failure.last_failure_at = now;
  failure.next_attempt_at = now + delay;
  return {delay, failure.failed_attempts};
}
