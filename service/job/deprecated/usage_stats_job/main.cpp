// Updates the usage counts of model weights: per day, and in total for each weight.
#include "service/job/deprecated/usage_stats_job/tasks/tasks.h"
#include "service/job/worker/worker.h"

static Result<void> run() {
  auto worker = TRY(Worker::start_up({
      .folder = "service/job/deprecated/usage_stats_job",
      .settings_file = ".env-usage-stats-job",
      .mysql_connections = 5,
      .health_server = std::nullopt,
  }));
  auto settings = TRY(JobSettings::read_from_env());
  worker.begin();

  std::thread daily_counts([&] { update_model_usage_counts_table(worker, settings); });
  update_model_weights_cached_usage_field(worker, settings);
  daily_counts.join();
  return {};
}

int main() { return exit_status_of(run()); }
