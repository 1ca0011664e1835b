#pragma once
#include <condition_variable>
#include <thread>

#include "service/job/thumbnail_sweep_job/job/process_page.h"

// Works on the videos that have been tried before, so many at a time. None begins while new ones wait, and those that
// are under way when new ones come go on beside them, for they may take minutes.
class FurtherAttempts {
 public:
  FurtherAttempts(size_t concurrency, RetryBackoff& backoff, ItemAction action);
  ~FurtherAttempts();  // returns when those under way have ended

  // Those that are due, in place of all that haven't begun. The one that has failed least comes first.
  void offer(std::vector<FoundVideo> videos);

 private:
  std::optional<FoundVideo> take();

  RetryBackoff& backoff_;
  const ItemAction action_;
  std::mutex mutex_;
  std::condition_variable has_changed_;
  std::vector<FoundVideo> waiting_;
  bool is_ending_ = false;
  std::vector<std::thread> threads_;
};
