// Generates speech from the texts in speech_synth_jobs, with the older voices. The models run in a sidecar, which
// shares our disk.
#include "service/job/deprecated/speech_synth_job/main_loop.h"

static Result<void> run() {
  auto worker = TRY(Worker::start_up({
      .folder = "service/job/deprecated/speech_synth_job",
      .settings_file = ".env-secrets",
      .hostname_line = "Obtaining worker hostname...",
      .health_server = std::nullopt,
  }));
  auto args = TRY(JobArgs::read_from_env(worker));
  worker.begin();
  main_loop(args);
  return {};
}

int main() { return exit_status_of(run()); }
