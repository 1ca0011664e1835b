/*
 * Polls the database for queued emails, sends them one at a time and records each outcome. JobLoop
 * is given two callbacks: pick first fails expired password resets and then lists a batch, and
 * process works through that batch in order. A job that fails is recorded in its own row and
 * doesn't keep the rest of the batch from being processed.
 */
#include "service/job/deprecated/mail_dispatch_job/job/job_loop/main_loop.h"

#include "lib/jobs_common/job_loop.h"
#include "service/job/deprecated/mail_dispatch_job/job/job_loop/process_single_job.h"

using namespace mysql_queries;

// InvalidJob and NotYetImplemented end the job for good and leave the failure count alone. Only
// Other raises the count and may allow another attempt.
static Result<void> record_failure(const JobDependencies& dependencies, const AvailableMailDispatchJob& job,
                                   const ProcessSingleJobError& error) {
  const auto& worker = dependencies.worker;
  switch (error.kind) {
    case ProcessSingleJobError::InvalidJob:
      return mark_mail_dispatch_job_completely_failed(worker.mysql, job.id, "InvalidJob: " + error.text);
    case ProcessSingleJobError::NotYetImplemented:
      return mark_mail_dispatch_job_completely_failed(worker.mysql, job.id, "not yet implemented");
    case ProcessSingleJobError::Other: break;
  }
  log_warn("Failure stats: {}", debug(worker.job_stats.increment_failure_count()));
  // The attempt count was read when the job was listed, before the claim raised it, so it doesn't
  // include the attempt that has just failed.
  auto status = status_after_failure(job.attempt_count, dependencies.common_env.job_max_attempts);
  return mark_mail_dispatch_job_failure(worker.mysql, job.id, status, "OtherErr: " + error.text);
}

static void process_and_record(const JobDependencies& dependencies, const AvailableMailDispatchJob& job) {
  auto outcome = process_single_job(dependencies, job);
  if (!outcome) {
    log_warn("Failure to process job: {}", outcome.error().debug());
    (void)record_failure(dependencies, job, outcome.error());
    return;
  }
  log_info("Job loop iteration \"success\": {}", *outcome);
  // A skipped job and a lost claim are successful outcomes too, but no email was sent, so they
  // don't count.
  if (*outcome == ProcessSingleJobSuccessCase::JobCompleted)
    log_warn("Success stats: {}", debug(dependencies.worker.job_stats.increment_success_count()));
}

void main_loop(const JobDependencies& dependencies) {
  auto pick = [&](bool sort_by_priority) -> Result<std::vector<AvailableMailDispatchJob>> {
    const auto& worker = dependencies.worker;
    // Repeats until no expired reset is left, so that they can't fill the batch ahead of jobs that
    // can still be sent. The stop flag is checked each time, because a large backlog could delay
    // the shutdown.
    while (!worker.stop_flag.is_set() && TRY(fail_expired_password_resets(worker.mysql)) > 0) {}
    return list_available_mail_dispatch_jobs(worker.mysql, sort_by_priority, /*is_debug_request=*/false,
                                             dependencies.common_env.job_batch_size);
  };
  auto process = [&](const auto& jobs) -> Result<void> {
    for (const auto& job : jobs) {
      if (dependencies.worker.stop_flag.is_set()) break;  // the rest of the batch could take too long
      process_and_record(dependencies, job);
    }
    return {};
  };
  JobLoop loop(dependencies.common_env, {.idle_line = "No jobs picked up from database!",
                                         .level_of_failed_picks = LogLevel::Error,
                                         .empty_pick_resets_back_off = true,
                                         .pause_file = dependencies.pause_file});
  loop.run(dependencies.worker.stop_flag, pick, process);
}
