#include "service/job/thumbnail_sweep_job/job/process_page.h"

#include <thread>

#include "lib/log/log.h"

using mysql_queries::VideoMediaFileWithoutThumbnail;

static constexpr std::chrono::seconds time_for_further_attempts(10);

static void record(const VideoMediaFileWithoutThumbnail& file, const Result<Previews>& outcome, RetryBackoff& backoff) {
  if (outcome == Previews::Made) return backoff.record_success(file.id);
  auto retry = backoff.record_failure(file.id, runtime::Clock::now());
  log_warn("thumbnail_retry media_file_token={} failed_attempts={} retry_delay_ms={} error={}", file.token,
           retry.failed_attempts, retry.delay.count(),
           outcome ? *outcome == Previews::None ? "no pictures" : "takes long" : outcome.error().message());
}

size_t process_page(std::vector<VideoMediaFileWithoutThumbnail> page, size_t concurrency, RetryBackoff& backoff,
                    const ItemAction& action) {
  auto now = runtime::Clock::now();
  auto skipped = std::erase_if(page, [&](const auto& file) { return !backoff.is_due(file.id, now); });
  auto further = std::ranges::stable_partition(page, [&](const auto& file) { return !backoff.has_failed(file.id); });
  size_t first_attempts = page.size() - further.size();
  log_info("thumbnail_dispatch eligible_count={} backoff_skipped_count={} concurrency={}", page.size(), skipped,
           concurrency);

  std::atomic<size_t> next = 0;
  std::mutex outcomes;  // guards the backoff and the count
  size_t successes = 0;
  auto take_files = [&] {
    for (size_t taken = next++; taken < page.size(); taken = next++) {
      auto attempt = taken < first_attempts ? Attempt::First : Attempt::Further;
      if (attempt == Attempt::Further && runtime::Clock::now() - now > time_for_further_attempts) break;
      auto outcome = action(page[taken], attempt);
      if (!outcome) continue;
      std::lock_guard lock(outcomes);
      record(page[taken], *outcome, backoff);
      if (*outcome == Previews::Made) ++successes;
    }
  };
  std::vector<std::thread> threads;
  while (threads.size() < std::min(concurrency, page.size())) threads.emplace_back(take_files);
  for (auto& thread : threads) thread.join();
  return successes;
}
