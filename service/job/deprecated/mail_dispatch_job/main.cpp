// Sends the emails that are queued in mail_dispatch_jobs.
#include "service/job/deprecated/mail_dispatch_job/job/job_loop/main_loop.h"

// The worker is created first and so destroyed last, which the dependencies need because they
// refer to it.
static Result<void> run() {
  auto worker = TRY(Worker::start_up({
      .folder = "service/job/deprecated/mail_dispatch_job",
      .with_dotenv = true,
      .health_server = HealthServerProfile{.default_workers = 4,
                                           .starting_line = "Starting HTTP service (just for k8s health checking).",
                                           .stopped_line = "Server thread is shut down."},
  }));
  // Reading the settings before begin lets a wrong one end the program before the worker begins.
  auto dependencies = TRY(JobDependencies::read_from_env(worker));
  worker.begin();
  main_loop(dependencies);
  return {};
}

int main() { return exit_status_of(run()); }
