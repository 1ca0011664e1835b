// Aggregates payments for the staff pages: how much each user paid per day, and one summary per user.
#include "lib/log/log.h"
#include "service/job/spend_rollup_job/job/backfills.h"

// Repeats both passes until the stop flag is set. The passes return nothing, so a failure in one
// of them doesn't keep the other from running.
static void main_loop(const Worker& worker, const RollupSettings& settings) {
  while (!worker.stop_flag.is_set()) {
    log_info("==== Starting spend-analytics cycle ====");
    backfill_daily_spends(worker, settings);
    // Skips the second pass and the message about a complete cycle, which would be wrong after an
    // interrupted pass.
    if (worker.stop_flag.is_set()) break;
    backfill_user_summaries(worker, settings);
    log_info("Cycle complete. Sleeping {}s before next cycle.", settings.sleep_between_cycles.count());
    worker.stop_flag.pause(settings.sleep_between_cycles);
  }
  log_warn("Spend rollup job main loop is shut down.");
}

static Result<void> run() {
  auto worker = TRY(Worker::start_up({
      .folder = "service/job/spend_rollup_job",
      .raises_alerts = true,
      .health_server = HealthServerProfile{.default_address = "0.0.0.0:13339",
                                           .alert_when_unhealthy = NotificationUrgency::High,
                                           .is_required = true},
      .stop_line = "Received {}. Shutting down...",
  }));
  // An error here or in the start-up returns before worker.begin(), so no cycle runs with
  // incomplete settings.
  auto settings = TRY(RollupSettings::from_env());
  worker.begin();
  main_loop(worker, settings);
  // The loop ends only when the stop flag is set, so a requested stop counts as success.
  return {};
}

int main() { return exit_status_of(run()); }
