// Completes the jobs for which World Labs generates worlds.
#include "api_clients/cloud_storage/bucket_from_env.h"
#include "api_clients/provider_urls.h"
#include "lib/easyenv/env.h"
#include "service/job/world_scene_job/poll_one_job.h"

static Result<void> run() {
  auto worker = TRY(Worker::start_up({
      .folder = "service/job/world_scene_job",
      .health_server = HealthServerProfile{.stopped_line = "Server thread is shut down."},
  }));
  // The job's own settings are read before begin(), so that a missing one ends the process before
  // any thread starts.
  auto bucket = TRY(bucket_from_env("PUBLIC_BUCKET_NAME"));
  auto api_key = TRY(get_env_string_required("WORLDLABS_API_KEY"));
  auto interval = TRY(get_env_millis("WORLDLABS_POLL_INTERVAL_MILLIS", 15'000));
  worker.begin();
  // The same interval, 15 seconds by default, follows successful and failed passes. The loop gets
  // process_failed_job() too, because a job can also fail without an error from the provider, when
  // its result is gone after a day.
  main_loop({worker, bucket, {world_labs_url(), api_key}},
            {.provider = InferenceJobExternalThirdParty::WorldLabs,
             .poll_one_job = poll_one_job,
             .process_failed_job = process_failed_job,
             .pause_after_success = interval,
             .pause_after_failure = interval,
             .texts = {.jobs = "WorldScene",
                       .failed_list = "error querying pending world scene jobs: ",
                       .stopped = "WorldScene job runner main loop is shut down.",
                       .logs_empty_passes = true}});
  return {};
}

int main() { return exit_status_of(run()); }
