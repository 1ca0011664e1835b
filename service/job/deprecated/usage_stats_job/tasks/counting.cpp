/*
 * Repeats a task's pass until the worker's stop flag is set, and logs what a pass has counted. The
 * inner loop keeps one connection until a pass fails, and the outer loop then logs the error,
 * pauses and acquires a connection again.
 */
#include "service/job/deprecated/usage_stats_job/tasks/counting.h"

static Result<void> repeat_on_one_connection(const Worker& worker,
                                             const std::function<Result<void>(Transactor)>& pass) {
  auto connection = TRY(worker.mysql.acquire());
  while (!worker.stop_flag.is_set()) TRY(pass(connection));
  return {};
}

void repeat_passes(const Worker& worker, const JobSettings& settings, std::string_view name,
                   const std::function<Result<void>(Transactor)>& pass) {
  while (!worker.stop_flag.is_set()) {
    log_info("{}", name);
    auto outcome = repeat_on_one_connection(worker, pass);
    // Success means that the inner loop has seen the stop flag.
    if (outcome) return;
    log_error("error: {}", outcome.error().debug());
    worker.stop_flag.pause(settings.between_error_wait);
  }
}

void log_update_counts(const UpdateCounts& counts) {
  log_info("Skipped sparse updates: {}", counts.skipped_sparse);
  log_info("Skipped no-op updates: {}", counts.skipped_no_op);
  log_info("Updated records: {}", counts.updated);
}
