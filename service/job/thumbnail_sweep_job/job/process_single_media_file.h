#pragma once
#include "service/job/thumbnail_sweep_job/job/job_dependencies.h"
#include "service/job/thumbnail_sweep_job/job/thumbnail_timing.h"

// Makes and uploads the three previews, and only then marks the file. A stage that fails is logged and raises an alert;
// the next attempt begins anew and overwrites what this one has uploaded.
Result<void> process_single_media_file(const JobDependencies& job, const ThumbnailTiming& timing);
