#pragma once
#include "service/job/provider_poller/complete_job.h"

// The names with which the titles of alerts begin.
struct VideoAlertNames {
  std::string_view provider;  // "PROVIDER video download failed"
  std::string_view worker;    // "WORKER job completion update failed"
};

struct ProviderVideo {
  std::string url;
  std::optional<std::string> cover_url = {};
  bool names_generation_provider = true;
};

// Completes a job with an MP4 video. If a step fails, logs it and raises an alert.
Result<PollOutcome> complete_video_job(const JobDependencies& with, const PendingProviderJob& job,
                                       const ProviderVideo& video, VideoAlertNames names);
