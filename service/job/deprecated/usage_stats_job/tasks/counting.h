#pragma once
// Functions that both tasks use.
#include "lib/log/log.h"
#include "service/job/deprecated/usage_stats_job/tasks/tasks.h"

// Repeats a pass on one connection until the worker is stopped. If a pass fails, waits and continues with a new
// connection.
void repeat_passes(const Worker& worker, const JobSettings& settings, std::string_view name,
                   const std::function<Result<void>(Transactor)>& pass);

void log_update_counts(const UpdateCounts& counts);

// Calls `write` if the count differs from the stored one and isn't zero.
template <class Write>
Result<void> write_if_changed(UpdateCounts& counts, uint64_t count, uint64_t stored, Write&& write) {
  if (count == 0) {
    ++counts.skipped_sparse;
  } else if (count == stored) {
    ++counts.skipped_no_op;
  } else {
    TRY(write());
    ++counts.updated;
  }
  return {};
}
