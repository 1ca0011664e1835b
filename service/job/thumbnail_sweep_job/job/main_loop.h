#pragma once
#include "service/job/thumbnail_sweep_job/job/job_dependencies.h"

// Processes all videos of the look-back period, from the newest to the oldest, again and again until the stop flag is
// set.
void main_loop(const JobDependencies& job);
