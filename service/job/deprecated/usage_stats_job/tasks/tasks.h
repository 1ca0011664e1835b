#pragma once
#include "lib/mysql/mysql.h"
#include "service/job/deprecated/usage_stats_job/job_settings.h"
#include "service/job/worker/worker.h"

// Both functions run until the worker is stopped.
void update_model_usage_counts_table(const Worker& worker, const JobSettings& settings);
void update_model_weights_cached_usage_field(const Worker& worker, const JobSettings& settings);

// The steps that they repeat.
struct UpdateCounts {
  uint32_t skipped_sparse = 0, skipped_no_op = 0, updated = 0;
  bool operator==(const UpdateCounts&) const = default;
};
Result<UpdateCounts> update_usage_counts_on(Transactor db, Date date);
Result<UpdateCounts> update_cached_usage_counts(Transactor db);
