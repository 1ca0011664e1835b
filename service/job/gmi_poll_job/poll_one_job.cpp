/*
 * Asks GMI Cloud about one job and acts on the answer. A success leads to complete_video_job,
 * failed and cancelled mark the job as failed, and other statuses leave it pending for a later
 * pass.
 */
#include "service/job/gmi_poll_job/poll_one_job.h"

#include "api_clients/gmicloud_client/poll_request_queue.h"
#include "lib/log/log.h"
#include "service/job/provider_poller/complete_video_job.h"
#include "service/job/provider_poller/fail_job.h"

static PollOutcome process_successful_job(const JobDependencies& with, const PendingProviderJob& job,
                                          const GmiCloudOutcome& outcome) {
  // Without a link there is nothing to store, but the job isn't failed here: by the tests it stays
  // pending at 23 hours and fails after a day.
  if (!outcome.video_url) {
    log_warn("Request {} succeeded but has no video_url for job {}. Skipping.", job.request_id, job.job_token);
    return outcome_without_result(job);
  }
  log_info("Request {} completed, processing job {}.", job.request_id, job.job_token);
  ProviderVideo video{*outcome.video_url, outcome.thumbnail_image_url};
  video.names_generation_provider = false;
  return count_completion(with.worker, job, "request", complete_video_job(with, job, video, {"GmiCloud", "GmiPoll"}));
}

void process_failed_job(const Worker& worker, const PendingProviderJob& job, const std::string& reason) {
  log_warn("Request for job {} failed: {}. Marking job failed.", job.job_token, reason);
  // The reason also goes into the choice of the category, so rewording it can change both.
  mark_job_failed(worker, job, reason, failure_category_of(reason, "content policy"));
}

PollOutcome poll_one_job(const JobDependencies& with, const PendingProviderJob& job) {
  auto request = poll_gmicloud_request(with.provider, job.request_id, status_request_timeout);
  if (!request) {
    log_warn("Error polling GmiCloud request {} for job {}: {}", job.request_id, job.job_token,
             request.error().debug());
    // The status matters: for an old job 404 and 410 mean that it is lost, 401 and 500 don't.
    return outcome_of_failure(job, request.error().status);
  }
  // A null outcome becomes an empty one and takes the path without a video_url.
  if (request->status == "success")
    return process_successful_job(with, job, request->outcome.value_or(GmiCloudOutcome{}));
  if (request->status == "failed" || request->status == "cancelled") {
    log_info("Request {} {}. Processing job {} as failed.", job.request_id, request->status, job.job_token);
    process_failed_job(with.worker, job, "GmiCloud generation failed");
  }
  // Answered describes the request, not the job, so processing, failed and cancelled all end here.
  return PollOutcome::Answered;
}
