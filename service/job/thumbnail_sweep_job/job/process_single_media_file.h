#pragma once
#include "service/job/thumbnail_sweep_job/job/job_dependencies.h"
#include "service/job/thumbnail_sweep_job/job/process_page.h"
#include "service/job/thumbnail_sweep_job/job/thumbnail_timing.h"

inline constexpr std::string_view download_folder = "video_thumbnail";  // with a random ending

// Makes and uploads the three previews, and only then marks the file. A stage that fails is logged and raises an alert;
// the next attempt begins anew and overwrites what this one has uploaded. What would take long is left to that one.
Result<Previews> process_single_media_file(const JobDependencies& job, const ThumbnailTiming& timing, Attempt attempt);
