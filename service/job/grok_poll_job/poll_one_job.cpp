/*
 * Polls Grok for one video job and follows one of three paths: pending, done or failed. A finished
 * video goes to complete_video_job, while failures run through mark_job_failed_with_category,
 * which also counts them. If the status request itself fails, outcome_of_failure judges it, and
 * the job is failed only if that says Gone.
 */
#include "service/job/grok_poll_job/poll_one_job.h"

#include "api_clients/grok_api_client/video_status.h"
#include "lib/log/log.h"
#include "lib/result/match.h"
#include "service/job/provider_poller/complete_video_job.h"
#include "service/job/provider_poller/fail_job.h"

// Failures in this file have to come through here: calling mark_job_failed alone would leave the
// job out of the failure count in the worker's statistics.
static void mark_job_failed_with_category(const Worker& worker, const PendingProviderJob& job,
                                          const std::string& reason, FrontendFailureCategory category) {
  log_warn("Request for job {} failed: {}. Marking job failed.", job.job_token, reason);
  mark_job_failed(worker, job, reason, category);
  worker.job_stats.increment_failure_count();
}

void process_failed_job(const Worker& worker, const PendingProviderJob& job, const std::string& reason) {
  mark_job_failed_with_category(worker, job, reason, FrontendFailureCategory::GenerationFailed);
}

static void process_failed_status(const Worker& worker, const PendingProviderJob& job,
                                  const grok::VideoFailed& failed) {
  // Code and message may both be missing. With code c1 and no message the reason is "Grok video
  // failed (c1): no details"; a moderated failure leaves the code out.
  auto details = failed.message.value_or("no details");
  auto reason = failed.moderated ? "Grok video content moderated: " + details
                                 : fmt::format("Grok video failed ({}): {}", failed.code.value_or("unknown"), details);
  log_info("Grok request {} for job {} reported failed: {}.", job.request_id, job.job_token, reason);
  using enum FrontendFailureCategory;
  // The same flag selects the text and the category, so the two agree.
  mark_job_failed_with_category(worker, job, reason, failed.moderated ? ModelRulesViolation : GenerationFailed);
}

static PollOutcome process_video_status_error(const Worker& worker, const PendingProviderJob& job,
                                              const GrokError& error) {
  auto outcome = outcome_of_failure(job, error.status);
  // A 404 for a young job isn't Gone yet, so the job stays pending and is polled again.
  if (outcome != PollOutcome::Gone) {
    log_warn("Transient error polling Grok request {} for job {}: {}", job.request_id, job.job_token, error.debug());
    return outcome;
  }
  log_info("Grok request {} for job {} not found. Marking job failed.", job.request_id, job.job_token);
  process_failed_job(worker, job, "Grok video job not found (likely expired)");
  // Returning Gone would pass the job on as lost, although it has just been failed with a more
  // exact reason.
  return PollOutcome::Answered;
}

static PollOutcome process_complete_response(const JobDependencies& with, const PendingProviderJob& job,
                                             const grok::VideoDone& done) {
  // The video has to be checked first, because its url can be read only if it exists.
  if (!done.video || !done.video->url) {
    log_warn("Grok request {} reported Complete with no video.url for job {}. Skipping.", job.request_id,
             job.job_token);
    return outcome_without_result(job);
  }
  log_info("Grok request {} completed, processing job {}.", job.request_id, job.job_token);
  // The first name begins alerts such as "Grok API video download failed", the second "Grok poll
  // job completion update failed".
  return count_completion(with.worker, job, "Grok request",
                          complete_video_job(with, job, {*done.video->url}, {"Grok API", "Grok poll"}));
}

PollOutcome poll_one_job(const JobDependencies& with, const PendingProviderJob& job) {
  auto outcome = grok::video_status(with.provider, job.request_id, status_request_timeout);
  if (!outcome) return process_video_status_error(with.worker, job, outcome.error());
  // Moderated requests arrive as VideoFailed even if Grok answers with 400 or 403, so they don't
  // take the error path above.
  return match(
      *outcome,
      [&](const grok::VideoPending& pending) {
        log_info("Grok request {} for job {} still pending ({} progress).", job.request_id, job.job_token,
                 pending.progress ? fmt::format("{}%", *pending.progress) : "?");
        return PollOutcome::Answered;
      },
      [&](const grok::VideoDone& done) { return process_complete_response(with, job, done); },
      [&](const grok::VideoFailed& failed) {
        process_failed_status(with.worker, job, failed);
        // The provider has answered, even though the job failed.
        return PollOutcome::Answered;
      });
}
