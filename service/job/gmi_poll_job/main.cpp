// Completes the jobs for which GMI Cloud generates videos.
#include "api_clients/cloud_storage/bucket_from_env.h"
#include "api_clients/gmicloud_client/gmicloud_client.h"
#include "api_clients/provider_urls.h"
#include "lib/easyenv/env.h"
#include "service/job/gmi_poll_job/poll_one_job.h"

static Result<void> run() {
  auto worker = TRY(Worker::start_up({
      .folder = "service/job/gmi_poll_job",
      .raises_alerts = true,
      .health_server = HealthServerProfile{.stopped_line = "Server thread is shut down."},
  }));
  // The bucket, the key and the pauses are read before begin, so a missing required setting ends
  // the run before a job is polled.
  auto bucket = TRY(bucket_from_env("PUBLIC_BUCKET_NAME"));
  GmiCloudApiKey api_key(TRY(get_env_string_required("GMICLOUD_API_KEY")));
  // By default a failed pass is followed by a pause of 15 seconds instead of 3.
  auto after_success = TRY(get_env_millis("GMICLOUD_POLL_INTERVAL_SUCCESS_MILLIS", 3000));
  auto after_failure = TRY(get_env_millis("GMICLOUD_POLL_INTERVAL_FAILURE_MILLIS", 15'000));
  worker.begin();
  // The loop receives process_failed_job beside poll_one_job, so that it can also fail a job for a
  // reason of its own.
  main_loop({worker, bucket, {gmi_cloud_url(), api_key.text}},
            {.provider = InferenceJobExternalThirdParty::Gmicloud,
             .poll_one_job = poll_one_job,
             .process_failed_job = process_failed_job,
             .pause_after_success = after_success,
             .pause_after_failure = after_failure,
             .texts = {.jobs = "GmiPoll",
                       .failed_list = "error querying pending gmi poll jobs: ",
                       .stopped = "GmiPoll job runner main loop is shut down."}});
  return {};
}

// An error returned by run becomes the exit status of the process.
int main() { return exit_status_of(run()); }
