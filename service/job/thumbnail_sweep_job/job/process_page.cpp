/*
 * Filters a page of videos by their retry history and shares the new ones among threads. Each
 * thread takes one video at a time under the mutex, runs the action without holding it, and
 * records the outcome in the backoff, which influences what is taken next.
 */
#include "service/job/thumbnail_sweep_job/job/process_page.h"

#include <thread>

#include "lib/log/log.h"

using runtime::Clock;

static void record(const FoundVideo& video, const Result<Previews>& outcome, RetryBackoff& backoff) {
  const auto& file = video.file;
  if (outcome == Previews::Made) return backoff.record_success(file.id);
  bool takes_long = outcome == Previews::TakeLong;
  auto retry = takes_long ? backoff.record_taking_long(file.id, video.client, Clock::now())
                          : backoff.record_failure(file.id, Clock::now());
  log_warn("thumbnail_retry media_file_token={} failed_attempts={} retry_delay_ms={} error={}", file.token,
           retry.failed_attempts, retry.delay.count(),
           outcome ? takes_long ? "the video is slow to process and has to wait until the others are done"
                                : "the file has no video stream"
                   : outcome.error().message());
}

bool try_video(const FoundVideo& video, Attempt attempt, RetryBackoff& backoff, const ItemAction& action) {
  auto outcome = action(video, attempt);
  // A skipped video leaves no trace in the backoff, so it still counts as new on a later page.
  if (outcome) record(video, *outcome, backoff);
  return outcome && *outcome == Previews::Made;
}

PageOutcome process_page(std::vector<FoundVideo> page, size_t concurrency, runtime::Deadline deadline,
                         RetryBackoff& backoff, const ItemAction& action) {
  auto now = Clock::now();
  auto skipped = std::erase_if(page, [&](const auto& video) { return !backoff.is_due(video.file.id, now); });
  log_info("thumbnail_dispatch eligible_count={} backoff_skipped_count={} concurrency={}", page.size(), skipped,
           concurrency);
  // Videos that are due for another attempt were counted as eligible above, but are dropped here,
  // because this function only makes first attempts.
  std::erase_if(page, [&](const auto& video) { return !backoff.is_new(video.file.id); });

  std::mutex mutex;  // guards the page
  auto take = [&]() -> std::optional<FoundVideo> {
    std::lock_guard lock(mutex);
    if (page.empty() || Clock::now() >= deadline) return std::nullopt;
    // False ranks below true, and the first of equals wins, so the page's order is kept within
    // both groups.
    return take_lowest_ranked(page, [&](const FoundVideo& video) { return backoff.has_one_taking_long(video.client); });
  };
  std::atomic<size_t> made = 0;
  std::vector<std::thread> threads;
  // The count is fixed before the first thread starts, because the threads shrink the page.
  for (size_t count = std::min(concurrency, page.size()); threads.size() < count;)
    threads.emplace_back([&] {
      while (auto video = take()) made += try_video(*video, Attempt::First, backoff, action);
    });
  for (auto& thread : threads) thread.join();
  return {made, page.empty()};
}
