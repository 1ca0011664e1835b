// Completes the jobs for which Grok generates videos.
#include "api_clients/cloud_storage/bucket_from_env.h"
#include "api_clients/provider_urls.h"
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "service/job/grok_poll_job/poll_one_job.h"

static Result<void> run() {
  auto worker = TRY(Worker::start_up({.folder = "service/job/grok_poll_job", .raises_alerts = true}));
  auto bucket = TRY(bucket_from_env("PUBLIC_BUCKET_NAME"));
  auto api_key = TRY(get_env_string_required("GROK_API_KEY"));
  auto after_success = TRY(get_env_millis("GROK_POLL_INTERVAL_SUCCESS_MILLIS", 5000));
  auto after_failure = TRY(get_env_millis("GROK_POLL_INTERVAL_FAILURE_MILLIS", 15'000));
  auto image_interval = TRY(get_env_millis("GROK_IMAGE_POLL_INTERVAL_MILLIS", 60'000));
  worker.begin();
  // We don't order images from Grok, so there is no loop for them. Only its first and its last log line are written.
  log_info("Grok image_generation_main_loop started (tick interval: {}ms). Stub — no work yet.",
           image_interval.count());
  main_loop({worker, bucket, {grok_url(), api_key}},
            {.provider = InferenceJobExternalThirdParty::GrokApi,
             .poll_one_job = poll_one_job,
             .process_failed_job = process_failed_job,
             .pause_after_success = after_success,
             .pause_after_failure = after_failure,
             .stops_between_jobs = true,
             .texts = {.jobs = "Grok poll",
                       .failed_pass = "Error in Grok API poll iteration",
                       .stopped = "Grok API video polling main loop is shut down."}});
  log_warn("Grok image generation main loop is shut down.");
  return {};
}

int main() { return exit_status_of(run()); }
