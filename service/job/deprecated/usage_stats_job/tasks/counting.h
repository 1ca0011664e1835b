#pragma once
// What the two tasks share.
#include "lib/log/log.h"
#include "service/job/deprecated/usage_stats_job/tasks/tasks.h"

// Repeats a pass on one connection. When one fails, the task waits and starts over with a new connection.
void repeat_passes(const Worker& worker, const JobSettings& settings, std::string_view name,
                   const std::function<Result<void>(Transactor)>& pass);

void log_update_counts(const UpdateCounts& counts);

// Writes a count that differs from the stored one. A count of zero changes nothing.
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
