#pragma once
#include <condition_variable>
#include <thread>

#include "service/job/thumbnail_sweep_job/job/process_page.h"

// Processes videos that were tried before, up to `concurrency` at a time. Starts none while new videos are waiting.
// Those that are already in progress when new ones arrive continue in parallel, because they may take minutes.
class FurtherAttempts {
 public:
  FurtherAttempts(size_t concurrency, RetryBackoff& backoff, ItemAction action);
  ~FurtherAttempts();  // waits until the videos in progress are done

  // Replaces all videos that haven't been started with these, which are due for another attempt. Those with the fewest
  // failures are processed first.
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
