/*
 * Searches page by page for videos without thumbnails and has their previews made. main_loop owns
 * the backoff, the action and the threads for further attempts, and runs one batch cycle after
 * another. A cycle passes its pages to process_page, collects the videos that are due for another
 * attempt, and offers these to the threads at its end. Both paths use the same action,
 * process_item, which logs and counts the outcome.
 */
#include "service/job/thumbnail_sweep_job/job/main_loop.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "service/job/thumbnail_sweep_job/job/further_attempts.h"
#include "service/job/thumbnail_sweep_job/job/memory_monitor.h"
#include "service/job/thumbnail_sweep_job/job/process_page.h"
#include "service/job/thumbnail_sweep_job/job/process_single_media_file.h"

using runtime::Clock;

static std::optional<Result<Previews>> process_item(const JobDependencies& job, const FoundVideo& video,
                                                    Attempt attempt) {
  // No value means that the video wasn't tried, so it counts neither as a success nor as a
  // failure.
  if (job.worker.stop_flag.is_set()) return std::nullopt;
  ThumbnailTiming timing{video.file, video.query, Clock::now()};
  timing.log_event("started", timing.processing_started_at);
  auto outcome = process_single_media_file(job, timing, attempt);
  // An outcome without new previews isn't counted either, and has no "completed" line in the log.
  if (outcome && *outcome != Previews::Made) return outcome;
  timing.log_event(outcome ? "completed" : "failed", Clock::now());
  if (outcome) job.worker.job_stats.increment_success_count();
  else job.worker.job_stats.increment_failure_count();
  return outcome;
}

static Result<std::vector<FoundVideo>> read_page(const JobDependencies& job, std::optional<int64_t> cursor) {
  QueryTimes query{.started_at = Clock::now()};
  auto files = TRY(mysql_queries::list_video_media_files_without_thumbnails_for_job(
      job.worker.mysql, job.config.lookback_hours, cursor, job.config.page_size));
  query.finished_at = Clock::now();
  log_info("thumbnail_page fetched_count={} database_query_ms={}", files.size(),
           whole_milliseconds(query.finished_at - query.started_at));
  std::vector<FoundVideo> page;
  for (auto& file : files) {
    // Must come before the file is moved into the page, which would take the address with it.
    auto client = client_key_of_address(file.creator_ip_address);
    page.push_back({std::move(file), query, std::move(client)});
  }
  return page;
}

// Returns the number of new videos whose previews were generated. Videos that were tried before are left to
// `further_attempts`, as soon as no page contains a new one.
static Result<size_t> run_batch_cycle(const JobDependencies& job, RetryBackoff& backoff, const ItemAction& action,
                                      FurtherAttempts& further_attempts) {
  constexpr std::chrono::seconds time_for_a_page(5);
  const auto& config = job.config;
  std::optional<int64_t> cursor;
  std::vector<FoundVideo> due_again;
  size_t processed = 0;
  // Empties the list of the previous cycle, so that the threads start no old videos while this
  // cycle looks for new ones.
  further_attempts.offer({});
  while (!job.worker.stop_flag.is_set()) {
    auto page = TRY(read_page(job, cursor));
    // Without a cursor this is the first page, so there is no video left that could still fail.
    if (page.empty() && !cursor) job.worker.job_stats.forget_failures();
    if (page.empty()) break;

    // This and the cursor must be determined before the videos of other shards are removed.
    // Otherwise a full page of 100 with 50 videos of this shard would look like the last one, and
    // a page with none would have no back().
    bool is_last = std::ssize(page) < config.page_size;
    cursor = page.back().file.id;
    std::erase_if(page, [&](const FoundVideo& video) { return !config.shard.has(video.file.id); });
    auto outcome = process_page(page, config.concurrency, runtime::after(time_for_a_page), backoff, action);
    processed += outcome.made;
    if (outcome.is_complete) {
      std::ranges::copy_if(page, std::back_inserter(due_again), [&](const FoundVideo& video) {
        return !backoff.is_new(video.file.id) && backoff.is_due(video.file.id, Clock::now());
      });
      if (is_last) break;
    } else {  // starts over, with the videos that have arrived in the meantime
      // The same videos will be read again from the first page, so keeping the collected ones
      // would add them twice.
      cursor.reset();
      due_again.clear();
    }
    job.worker.stop_flag.pause(config.query_delay);
  }
  further_attempts.offer(std::move(due_again));
  return processed;
}

void main_loop(const JobDependencies& job) {
  const Worker& worker = job.worker;
  RetryBackoff backoff(job.config.retry);
  ItemAction action = [&](const FoundVideo& video, Attempt attempt) { return process_item(job, video, attempt); };
  // Declared after the backoff and the action, which its threads use, so that it is destroyed
  // before them.
  FurtherAttempts further_attempts(job.config.concurrency, backoff, action);
  // Is joined when the function ends. The loop ends only after the stop flag is set, which also
  // ends the monitor.
  std::jthread memory_monitor([&] { monitor_memory(job.config.concurrency, worker.stop_flag); });
  while (!worker.stop_flag.is_set()) {
    auto processed = run_batch_cycle(job, backoff, action, further_attempts);
    if (!processed) {
      log_error("Error in video thumbnail batch cycle: {}", processed.error().debug());
      worker.pager.enqueue_page({.title = "Video thumbnail batch cycle error", .error = processed.error()});
      worker.job_stats.increment_failure_count();
      // A failed cycle waits longer than an idle one, by the additional retry delay.
      worker.stop_flag.pause(job.config.query_failure_retry_delay + job.config.poll_interval);
    } else if (*processed > 0) {
      log_info("Processed {} video thumbnail(s) this cycle.", *processed);
    } else {
      // Pauses only if no new video was processed. After a productive cycle, the next one starts
      // at once.
      worker.stop_flag.pause(job.config.poll_interval);
    }
  }
  log_warn("Thumbnail sweep job main loop is shut down.");
}
