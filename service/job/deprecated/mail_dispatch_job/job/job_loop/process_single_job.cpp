/*
 * Takes one listed job from the claim to its completion. The routing tag is compared first, then
 * the row is claimed in the database, and only the worker that gets the claim sends the email and
 * marks the job as done. A job that is left to another worker is a success case, not an error.
 * Database errors become Other, so the caller may allow another attempt.
 */
#include "service/job/deprecated/mail_dispatch_job/job/job_loop/process_single_job.h"

#include "lib/log/log.h"
#include "lib/log/quota_scope.h"
#include "lib/text/text.h"
#include "lib/time/stopwatch.h"
#include "service/job/deprecated/mail_dispatch_job/job/email_types/password_reset_email_sender.h"

using mysql_queries::AvailableMailDispatchJob;

std::string ProcessSingleJobError::debug() const {
  if (kind == NotYetImplemented) return "NotYetImplemented";
  return fmt::format("{}({})", kind == InvalidJob ? "InvalidJob" : "Other", text);
}

static auto database_failure(const Error& error) {
  return fail(ProcessSingleJobError{ProcessSingleJobError::Other, "database error: " + error.debug()});
}

// The tag is a prefix of the hostname, regardless of case: "Mail" fits the host "mail-7", but
// "mail-7" doesn't fit the host "mail". A job without a tag fits every host.
static bool is_for_this_host(const AvailableMailDispatchJob& job, std::string_view hostname) {
  if (!job.maybe_routing_tag) return true;
  auto tag = to_lower(*job.maybe_routing_tag), host = to_ascii_lower(hostname);
  bool matches = host.starts_with(tag);
  if (matches) log_info("Job has routing tag ({}) for execution on this host ({})", tag, host);
  else log_info("Job routing tag ({}) doesn't match hostname ({}); skipping...", tag, host);
  return matches;
}

static void print_banner(std::string_view title) {
  // Pads an empty string to 41 dashes on both sides of the title.
  fmt::print("\n  {0:-<41} {1} {0:-<41}  \n\n", "", title);
  std::fflush(stdout);
}

static Result<void, ProcessSingleJobError> send_email(const JobDependencies& dependencies,
                                                      const AvailableMailDispatchJob& job) {
  switch (job.email_category) {
    case EmailCategory::PasswordReset: return send_password_reset_email(dependencies, job);
    case EmailCategory::Welcome: break;
  }
  // Welcome emails end up here. The switch has no default label, so that a compiler can warn about
  // a category that isn't handled.
  return fail(ProcessSingleJobError{ProcessSingleJobError::NotYetImplemented});
}

// If the email was sent but the job can't be marked as done, the email is sent again later: better twice than not at
// all.
static Result<ProcessSingleJobSuccessCase, ProcessSingleJobError> send_and_mark_done(
    const JobDependencies& dependencies, const AvailableMailDispatchJob& job) {
  log_info("Beginning work on job ({}): {}", job.id, debug(job.token));
  Stopwatch stopwatch;
  // Leaves the function if the email wasn't sent, so the job can't be marked as done.
  TRY(send_email(dependencies, job));
  log_info("Job took duration to complete: {:.3f}ms", stopwatch.milliseconds());

  log_info("Marking job complete...");
  auto marked = mysql_queries::mark_mail_dispatch_job_successfully_done(dependencies.worker.mysql, job.id);
  if (!marked) return database_failure(marked.error());
  log_info("Job done: {} : {}", job.id, debug(job.token));
  return ProcessSingleJobSuccessCase::JobCompleted;
}

Result<ProcessSingleJobSuccessCase, ProcessSingleJobError> process_single_job(const JobDependencies& dependencies,
                                                                              const AvailableMailDispatchJob& job) {
  logging::QuotaScope quota;
  const auto& container = dependencies.worker.container;
  // This must come before the claim, which would raise the attempt count and keep the job from the
  // host that it is meant for.
  if (!is_for_this_host(job, container.hostname)) return ProcessSingleJobSuccessCase::JobSkippedForRoutingTagMismatch;

  auto is_ours = mysql_queries::mark_mail_dispatch_job_pending_and_grab_lock(
      dependencies.worker.mysql, job.id, container.hostname, container.cluster_name);
  if (!is_ours) return database_failure(is_ours.error());
  // Another worker has claimed the job since it was listed. Nothing is recorded, because the row
  // now belongs to that worker.
  if (!*is_ours) {
    log_warn("Could not acquire job lock for: {}", job.id);
    return ProcessSingleJobSuccessCase::LockNotObtained;
  }

  print_banner("JOB START");
  auto outcome = send_and_mark_done(dependencies, job);
  print_banner("JOB END");
  return outcome;
}
