/*
 * Sends a failure to the log, the pager and the failure count. The debug text of the error goes
 * into both the log line and the alert.
 */
#include "service/job/spend_rollup_job/job/report_failure.h"

#include "lib/log/log.h"

void report_failure(const Worker& worker, const RollupFailure& failure, const Error& error) {
  log_error("{}: {}", failure.log_line, error.debug());
  worker.pager.enqueue_page({
      .title = std::string(failure.alert_title),
      .description = failure.subject.empty() ? error.debug() : fmt::format("{}: {}", failure.subject, error.debug()),
  });
  worker.job_stats.increment_failure_count();
}
