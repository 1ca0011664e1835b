#include "service/job/thumbnail_sweep_job/job/main_loop.h"

#include "lib/log/log.h"
#include "service/job/thumbnail_sweep_job/job/memory_monitor.h"
#include "service/job/thumbnail_sweep_job/job/process_page.h"
#include "service/job/thumbnail_sweep_job/job/process_single_media_file.h"

using mysql_queries::VideoMediaFileWithoutThumbnail;
using runtime::Clock;

static std::optional<Result<Previews>> process_item(const JobDependencies& job,
                                                    const VideoMediaFileWithoutThumbnail& file, QueryTimes query,
                                                    Attempt attempt) {
  if (job.worker.stop_flag.is_set()) return std::nullopt;
  ThumbnailTiming timing{file, query, Clock::now()};
  timing.log_event("started", timing.processing_started_at);
  auto outcome = process_single_media_file(job, timing, attempt);
  if (outcome && *outcome != Previews::Made) return outcome;
  timing.log_event(outcome ? "completed" : "failed", Clock::now());
  if (outcome) job.worker.job_stats.increment_success_count();
  else job.worker.job_stats.increment_failure_count();
  return outcome;
}

// Gives the number of files that have got their previews.
static Result<size_t> run_batch_cycle(const JobDependencies& job, RetryBackoff& backoff) {
  const auto& config = job.config;
  std::optional<int64_t> cursor;
  size_t processed = 0;
  while (!job.worker.stop_flag.is_set()) {
    QueryTimes query{.started_at = Clock::now()};
    auto page = TRY(mysql_queries::list_video_media_files_without_thumbnails_for_job(
        job.worker.mysql, config.lookback_hours, cursor, config.page_size));
    query.finished_at = Clock::now();
    log_info("thumbnail_page fetched_count={} database_query_ms={}", page.size(),
             whole_milliseconds(query.finished_at - query.started_at));
    if (page.empty()) break;

    bool is_last = std::ssize(page) < config.page_size;
    cursor = page.back().id;
    std::erase_if(page, [&](const auto& file) { return !config.shard.has(file.id); });
    processed += process_page(std::move(page), config.concurrency, backoff, [&](const auto& file, Attempt attempt) {
      return process_item(job, file, query, attempt);
    });
    if (is_last) break;
    job.worker.stop_flag.pause(config.query_delay);
  }
  return processed;
}

void main_loop(const JobDependencies& job) {
  const Worker& worker = job.worker;
  RetryBackoff backoff(job.config.retry);
  std::jthread memory_monitor([&] { monitor_memory(job.config.concurrency, worker.stop_flag); });
  while (!worker.stop_flag.is_set()) {
    auto processed = run_batch_cycle(job, backoff);
    if (!processed) {
      log_error("Error in video thumbnail batch cycle: {}", processed.error().debug());
      worker.pager.enqueue_page({.title = "Video thumbnail batch cycle error", .error = processed.error()});
      worker.job_stats.increment_failure_count();
      worker.stop_flag.pause(job.config.query_failure_retry_delay + job.config.poll_interval);
    } else if (*processed > 0) {
      log_info("Processed {} video thumbnail(s) this cycle.", *processed);
    } else {
      worker.stop_flag.pause(job.config.poll_interval);
    }
  }
  log_warn("Thumbnail sweep job main loop is shut down.");
}
