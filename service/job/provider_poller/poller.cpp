/*
 * Runs the polling loop: main_loop repeats passes until the stop flag is set, and a pass handles
 * the pending jobs one by one while this process holds the provider's lock. The outcome of each
 * job decides whether it is given up, and all outcomes together decide whether the pass failed,
 * which in turn selects the length of the pause.
 */
#include "service/job/provider_poller/poller.h"

#include "lib/log/log.h"
#include "lib/log/quota_scope.h"
#include "lib/shared_env_var_config/shared_env_var_config.h"

namespace {

// The exclusive right to poll a provider. It belongs to a separate database connection and is lost with it, so check
// is_held() often.
class PollingLock {
 public:
  explicit PollingLock(InferenceJobExternalThirdParty provider) : provider_(provider) {}

  Result<bool> is_held() {
    bool is_locked = TRY(mysql_queries::try_to_lock_provider_jobs(one_connection_, provider_));
    if (!is_locked && !stands_by_)
      log_info("Another process is already polling the jobs at {}; standing by.", provider_);
    // Remembers the last answer, so that standing by is logged once per loss of the lock and not
    // at every check.
    stands_by_ = !is_locked;
    return is_locked;
  }

 private:
  InferenceJobExternalThirdParty provider_;
  // With a single connection, each attempt to lock runs on the connection that may already hold
  // the lock.
  mysql::Pool one_connection_{
      {.url = env_get_mysql_connection_string_or_default(), .max_connections = 1, .min_connections = 1}};
  bool stands_by_ = false;
};

void fail_job_without_result(const JobDependencies& with, const Poller& poller, const PendingProviderJob& job) {
  log_warn("Giving up on job {}: {} no longer has the result of request {}.", job.job_token, poller.provider,
           job.request_id);
  poller.process_failed_job(with.worker, job, "Result not found (likely expired)");
}

Result<void> run_poll_iteration(const JobDependencies& with, const Poller& poller, PollingLock& polling_lock) {
  // Standing by counts as a successful pass, so it is followed by the normal pause.
  if (!TRY(polling_lock.is_held())) return {};
  auto jobs = mysql_queries::list_pending_provider_jobs(with.worker.mysql, poller.provider);
  if (!jobs) return fail(fmt::format("{}{}", poller.texts.failed_list, jobs.error().display()));
  if (!jobs->empty()) log_info("Found {} pending {} job(s).", jobs->size(), poller.texts.jobs);
  else if (poller.texts.logs_empty_passes) log_info("No pending {} jobs.", poller.texts.jobs);

  size_t requests = 0, responses = 0;
  for (const PendingProviderJob& job : *jobs) {
    if (poller.stops_between_jobs && with.worker.stop_flag.is_set()) {
      log_info("Shutdown requested during {} iteration. Stopping early.", poller.texts.jobs);
      break;
    }
    // Asked again before each job, because the previous one may have taken long enough for the
    // lock to be lost.
    if (!TRY(polling_lock.is_held())) break;
    logging::QuotaScope quota;
    auto outcome = poller.poll_one_job(with, job);
    ++requests;
    if (outcome != PollOutcome::NotAnswered) ++responses;
    if (outcome == PollOutcome::Gone) fail_job_without_result(with, poller, job);
  }
  // Three requests without any response fail the pass, but one response among them is enough to
  // pass. A pass without jobs doesn't fail.
  if (requests > 0 && responses == 0) return fail(fmt::format("all {} status requests failed", requests));
  return {};
}

}  // namespace

PollOutcome outcome_without_result(const PendingProviderJob& job) {
  return job.is_older_than_a_day ? PollOutcome::Gone : PollOutcome::Answered;
}

PollOutcome outcome_of_failure(const PendingProviderJob& job, int status) {
  // With 404 or 410 the provider did respond, so a young job counts as Answered and stays pending.
  // A 500 gives NotAnswered.
  return status == 404 || status == 410 ? outcome_without_result(job) : PollOutcome::NotAnswered;
}

void main_loop(const JobDependencies& with, const Poller& poller) {
  const Worker& worker = with.worker;
  PollingLock polling_lock(poller.provider);
  bool has_failed = false;
  while (!worker.stop_flag.is_set()) {
    auto pass = run_poll_iteration(with, poller, polling_lock);
    if (!pass) {
      log_error("{}: {}", poller.texts.failed_pass, pass.error().debug());
      worker.job_stats.increment_failure_count();
    } else if (has_failed) {
      worker.job_stats.forget_failures();
    }
    has_failed = !pass;
    worker.stop_flag.pause(pass ? poller.pause_after_success : poller.pause_after_failure);
  }
  log_warn("{}", poller.texts.stopped);
}
