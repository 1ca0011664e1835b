/*
 * Keeps a fixed number of threads that take videos from one shared list. offer replaces the list
 * and wakes the threads, and the destructor tells them to end. The mutex guards the list and the
 * end flag.
 */
#include "service/job/thumbnail_sweep_job/job/further_attempts.h"

FurtherAttempts::FurtherAttempts(size_t concurrency, RetryBackoff& backoff, ItemAction action)
    : backoff_(backoff), action_(std::move(action)) {
  while (threads_.size() < concurrency)
    threads_.emplace_back([this] {
      while (auto video = take()) try_video(*video, Attempt::Further, backoff_, action_);
    });
}

FurtherAttempts::~FurtherAttempts() {
  {
    std::lock_guard lock(mutex_);
    is_ending_ = true;
  }
  has_changed_.notify_all();
  // The lock must be released by now, because the threads need it to see the flag.
  for (auto& thread : threads_) thread.join();
}

void FurtherAttempts::offer(std::vector<FoundVideo> videos) {
  {
    std::lock_guard lock(mutex_);
    waiting_ = std::move(videos);
  }
  has_changed_.notify_all();
}

std::optional<FoundVideo> FurtherAttempts::take() {
  std::unique_lock lock(mutex_);
  for (;;) {
    has_changed_.wait(lock, [&] { return is_ending_ || !waiting_.empty(); });
    if (is_ending_) return std::nullopt;
    auto video =
        take_lowest_ranked(waiting_, [&](const auto& video) { return backoff_.failed_attempts(video.file.id); });
    // A video that isn't due is dropped, and the loop looks at the next one.
    if (backoff_.take_if_due(video.file.id, runtime::Clock::now())) return video;
  }
}
