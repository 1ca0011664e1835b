/*
 * Reads the worker's settings from environment variables, with a default for each except the two
 * for sharding. Values that the retry logic or the thread count can't work with are rejected, and
 * since errors are passed up through TRY, the program ends before it processes anything.
 */
#include "service/job/thumbnail_sweep_job/startup/worker_config.h"

#include "lib/easyenv/env.h"
#include "lib/log/log.h"

using namespace std::chrono_literals;

static Result<void> read_concurrency_and_retries(WorkerConfig& config) {
  auto& retry = config.retry;
  config.concurrency = TRY(get_env_num<size_t>("VIDEO_THUMBNAIL_CONCURRENCY", 1));
  retry.capacity = TRY(get_env_num<size_t>("VIDEO_THUMBNAIL_RETRY_CACHE_CAPACITY", 10'000));
  retry.initial_delay = TRY(get_env_millis("VIDEO_THUMBNAIL_RETRY_INITIAL_DELAY_MILLIS", 30'000));
  retry.max_delay = TRY(get_env_millis("VIDEO_THUMBNAIL_RETRY_MAX_DELAY_MILLIS", 1'800'000));

  // With 0, process_page would start no threads and no page would ever be completed.
  if (config.concurrency == 0) return fail("VIDEO_THUMBNAIL_CONCURRENCY must be positive");
  if (retry.capacity == 0) return fail("VIDEO_THUMBNAIL_RETRY_CACHE_CAPACITY must be positive");
  // Doubling zero gives zero, so failed files would be retried without any pause.
  if (retry.initial_delay == 0ms) return fail("VIDEO_THUMBNAIL_RETRY_INITIAL_DELAY_MILLIS must be positive");
  if (retry.max_delay < retry.initial_delay)
    return fail("VIDEO_THUMBNAIL_RETRY_MAX_DELAY_MILLIS must be >= the initial delay");
  // This bound also keeps the multiplication in RetryBackoff::record_failure from overflowing:
  // 86,400,000 ms * 2^31 is about 1.9 * 10^17.
  if (retry.max_delay > 24h) return fail("VIDEO_THUMBNAIL_RETRY_MAX_DELAY_MILLIS must be <= one day");
  log_info("Thumbnail worker concurrency={} retry_cache_capacity={} retry_initial_delay_ms={} retry_max_delay_ms={}",
           config.concurrency, retry.capacity, retry.initial_delay.count(), retry.max_delay.count());
  return {};
}

static Result<Shard> read_shard() {
  auto number = get_env_num_optional<uint8_t>("NUMBER_OF_SHARDS");
  auto index = get_env_num_optional<uint8_t>("SHARD_INDEX");
  // Both are needed. The default shard is 0 of 1, which has every id, as any number modulo 1 is 0.
  if (!number || !index) {
    log_info("Sharding disabled: processing all media files.");
    return Shard{};
  }
  // Shard::has divides by this number.
  if (*number == 0) return fail("NUMBER_OF_SHARDS must be positive");
  log_info("Sharding enabled: shard {} of {}", *index, *number);
  // Only a warning: with index 4 of 4, the remainders 0 to 3 never match, and the worker runs
  // idle.
  if (*index >= *number) log_warn("SHARD_INDEX is not below NUMBER_OF_SHARDS: no media file belongs to this worker.");
  return Shard{*number, *index};
}

Result<WorkerConfig> WorkerConfig::from_env() {
  WorkerConfig config;
  config.poll_interval = TRY(get_env_millis("VIDEO_THUMBNAIL_POLL_INTERVAL_MILLIS", 5000));
  TRY(read_concurrency_and_retries(config));
  config.query_delay = TRY(get_env_millis("VIDEO_THUMBNAIL_QUERY_DELAY_MILLIS", 100));
  config.query_failure_retry_delay = TRY(get_env_millis("VIDEO_THUMBNAIL_QUERY_FAILURE_RETRY_DELAY_MILLIS", 10'000));
  config.lookback_hours = get_env_num_optional<int32_t>("VIDEO_THUMBNAIL_MAX_LOOKBACK_HOURS").value_or(4);
  config.page_size = get_env_num_optional<int64_t>("VIDEO_THUMBNAIL_PAGE_SIZE").value_or(100);
  config.temp_dir = get_env_pathbuf_or_default("VIDEO_THUMBNAIL_TEMP_DIR", "/tmp/video-thumbnails");
  config.shard = TRY(read_shard());
  return config;
}
