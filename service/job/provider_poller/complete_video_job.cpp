/*
 * Completes jobs whose result is an MP4 video by passing them to complete_job, and translates the
 * step at which that failed into a log line and an alert for the pager. The error is returned as
 * well, so the caller still learns of it.
 */
#include "service/job/provider_poller/complete_video_job.h"

#include "lib/log/log.h"
#include "service/job/worker/alert_on_error.h"

static constexpr FileFormat mp4{"video", ".mp4", "video/mp4", MediaFileClass::Video, MediaFileType::Mp4};

Result<PollOutcome> complete_video_job(const JobDependencies& with, const PendingProviderJob& job,
                                       const ProviderVideo& video, VideoAlertNames names) {
  // `is_of_operation` keeps its default of false, so log lines name the job.
  auto completed = complete_job(
      with, job,
      {video.url, video.cover_url, mp4, MediaFileOriginProductCategory::VideoGen, video.names_generation_provider});
  if (completed) return *completed;

  const Error& cause = completed.error().cause;
  auto alert = [&](std::string_view name, std::string_view what) {
    return alert_pager_and_return_err(
        with.worker.pager,
        {.title = fmt::format("{} {} failed", name, what),
         .error = cause,
         .third_party_id = job.request_id,
         .inference_job_token = job.job_token.text,
         .user_token = job.maybe_creator_user_token.transform([](auto& user) { return user.text; })});
  };
  auto log_and_alert = [&](std::string_view doing, std::string_view what) {
    log_error("Error {} for job {}: {}", doing, job.job_token, cause.debug());
    return alert(names.provider, what);
  };
  switch (completed.error().step) {
    using enum StoringError::Step;
    case Download: return log_and_alert("downloading video", "video download");
    case Upload: return log_and_alert("uploading video", "bucket upload");
    case Insert: return log_and_alert("inserting media file record", "media file insert");
    // Not logged here, because enter_and_mark_done has already logged this error. The title begins
    // with the worker's name, as the provider has no part in this step.
    case MarkDone: return alert(names.worker, "job completion update");
    // A hashing error raises no alert and is just returned.
    case Hash: break;
  }
  return fail(completed.error());
}
