#pragma once
#include "service/job/thumbnail_sweep_job/job/job_dependencies.h"
#include "service/job/thumbnail_sweep_job/job/process_page.h"
#include "service/job/thumbnail_sweep_job/job/thumbnail_timing.h"

inline constexpr std::string_view download_folder = "video_thumbnail";  // followed by a random extension

// Generates and uploads the three previews, and marks the file as done only then. If a stage fails, it is logged and
// raises an alert. The next attempt starts from the beginning and overwrites what this one uploaded. If a preview would
// take long, the first attempt leaves it to a further one and returns Previews::TakeLong.
Result<Previews> process_single_media_file(const JobDependencies& job, const ThumbnailTiming& timing, Attempt attempt);
