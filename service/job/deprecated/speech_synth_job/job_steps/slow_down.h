#pragma once
#include "lib/jobs_common/job_stats.h"
#include "lib/jobs_common/stop_flag.h"

// Counts a failure, and pauses after several failures in a row. Otherwise, a worker at which every job fails would use
// up the attempts of the whole queue.
void record_failure_and_maybe_slow_down(const JobStats& job_stats, const StopFlag& stop_flag);
