#pragma once
#include "service/job/thumbnail_sweep_job/job/job_dependencies.h"

// Sweeps from the newest video down to the oldest of the look-back, again and again until the stop flag is set.
void main_loop(const JobDependencies& job);
