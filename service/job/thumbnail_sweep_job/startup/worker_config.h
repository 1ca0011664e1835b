#pragma once
#include <filesystem>

#include "lib/result/result.h"
#include "service/job/thumbnail_sweep_job/job/retry_backoff.h"

// The part of the media files that this worker processes. Several workers divide them by their ids.
struct Shard {
  uint8_t number_of_shards = 1, shard_index = 0;
  bool has(uint64_t media_file_id) const { return media_file_id % number_of_shards == shard_index; }
};

struct WorkerConfig {
  size_t concurrency;
  RetryBackoff::Limits retry;
  std::chrono::milliseconds poll_interval;  // after a cycle that generated no previews
  std::chrono::milliseconds query_delay;    // between pages
  std::chrono::milliseconds query_failure_retry_delay;
  int32_t lookback_hours;
  int64_t page_size;
  std::filesystem::path temp_dir;
  Shard shard;

  static Result<WorkerConfig> from_env();
};
