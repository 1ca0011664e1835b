/*
 * Keeps the counters behind one mutex, so that threads with copies of the handle can update and
 * read them together. A success ends a run of failures and the reverse, so at most one consecutive
 * counter is above zero.
 */
#include "lib/jobs_common/job_stats.h"

SuccessAndFailureStats JobStats::increment_success_count() const {
  std::lock_guard lock(shared_->mutex);
  auto& stats = shared_->stats;
  ++stats.total_success_count;
  ++stats.consecutive_success_count;
  stats.consecutive_failure_count = 0;
  // Copied before the lock is released, so the caller gets counters that belong together.
  return stats;
}

SuccessAndFailureStats JobStats::increment_failure_count() const {
  std::lock_guard lock(shared_->mutex);
  auto& stats = shared_->stats;
  ++stats.total_failure_count;
  ++stats.consecutive_failure_count;
  stats.consecutive_success_count = 0;
  return stats;
}

void JobStats::forget_failures() const {
  std::lock_guard lock(shared_->mutex);
  shared_->stats.consecutive_failure_count = 0;
}

SuccessAndFailureStats JobStats::get_status() const {
  std::lock_guard lock(shared_->mutex);
  return shared_->stats;
}
