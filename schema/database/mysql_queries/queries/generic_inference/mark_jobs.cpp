#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"

#include "lib/result/match.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/generic_inference/first_party_jobs.h"

namespace mysql_queries {

static constexpr std::string_view succeeded = R"(
    status = 'complete_success',
    failure_reason = NULL,
    internal_debugging_failure_reason = NULL,
    retry_at = NULL,
    successfully_completed_at = NOW(),
)";

template <class... Values>
static Result<void, DatabaseError> update_job(Transactor db, const InferenceJobToken& job, std::string_view condition,
                                              std::string_view changes, Values&&... values) {
  auto sql = fmt::format("UPDATE generic_inference_jobs SET {} WHERE token = ? {}", changes, condition);
  TRY(db.execute(sql, std::forward<Values>(values)..., job));
  return {};
}
static constexpr std::string_view always, unless_succeeded = "AND status != 'complete_success'",
                                          unless_ended = "AND status NOT IN ('complete_success', 'complete_failure')";

// The value of `retry_at` after a job was cancelled or has failed. The jobs of fal and Beeble keep theirs, because it
// is the reservation of a delivery that may still store a result: see reserve_jobs.h.
static constexpr std::string_view reservation_or_null =
    "IF(maybe_external_third_party IN ('fal', 'beeble'), retry_at, NULL)";

// Ends a job and refunds what it has cost, in one transaction. Does nothing if the job doesn't meet the condition.
template <class... Values>
static Result<void, WalletRefundError> end_and_refund(const mysql::Pool& mysql, const InferenceJobToken& job,
                                                      std::string_view condition, std::string_view changes,
                                                      const Values&... values) {
  auto sql = fmt::format(
      "SELECT maybe_wallet_ledger_entry_token FROM generic_inference_jobs WHERE token = ? {} FOR UPDATE", condition);
  return mysql.transaction([&](mysql::Transaction& transaction) -> Result<void, WalletRefundError> {
    auto charge = TRY(Transactor(transaction).fetch_optional<std::optional<WalletLedgerEntryToken>>(sql, job));
    if (!charge) return {};
    if (*charge) TRY(try_to_refund_ledger_entry(transaction, **charge));
    TRY(update_job(transaction, job, always, changes, values...));
    return {};
  });
}

Result<void, DatabaseError> mark_fal_generic_inference_job_successfully_done(
    Transactor db, const InferenceJobToken& job, const MediaFileToken& result,
    const std::optional<BatchGenerationToken>& maybe_batch) {
  return update_job(db, job, always,
                    fmt::format(R"({}
      on_success_result_entity_type = 'media_file',
      on_success_result_entity_token = ?,
      on_success_result_batch_token = ?,
      success_execution_millis = NULL,
      success_inference_execution_millis = NULL)",
                                succeeded),
                    result, maybe_batch);
}

Result<void, DatabaseError> mark_generic_inference_job_successfully_done_by_token(Transactor db,
                                                                                  const InferenceJobToken& job,
                                                                                  const JobResult& result) {
  auto millis = [](auto duration) -> uint32_t {
    return std::chrono::duration_cast<std::chrono::milliseconds>(duration).count();
  };
  return update_job(db, job, always,
                    fmt::format(R"({}
      on_success_result_entity_type = ?,
      on_success_result_entity_token = ?,
      success_execution_millis = ?,
      success_inference_execution_millis = ?)",
                                succeeded),
                    result.maybe_entity_type, result.maybe_entity_token, millis(result.execution_duration),
                    millis(result.inference_duration));
}

Result<void, DatabaseError> mark_job_failed_by_token(Transactor db, const InferenceJobToken& job,
                                                     std::string_view internal_debugging_failure_reason,
                                                     const std::optional<std::string>& failure_reason,
                                                     std::optional<FrontendFailureCategory> frontend_failure_category) {
  auto cut = [](std::string_view reason) { return truncate_bytes(trim(reason), 512); };
  return update_job(db, job, unless_succeeded,
                    fmt::format(R"(
      status = 'complete_failure',
      failure_reason = ?,
      internal_debugging_failure_reason = ?,
      frontend_failure_category = ?,
      retry_at = {})",
                                reservation_or_null),
                    failure_reason.transform(cut), cut(internal_debugging_failure_reason), frontend_failure_category);
}

// ---- our own worker ----

static auto at_most(size_t characters) {
  return [=](const std::string& text) { return truncate_str(text, characters); };
}

Result<void, DatabaseError> mark_first_party_minimax_h3_job_started(Transactor db, const InferenceJobToken& job,
                                                                    const std::optional<std::string>& maybe_worker,
                                                                    const std::optional<std::string>& maybe_cluster) {
  auto worker = maybe_worker.transform(at_most(128));
  return update_job(db, job, always, R"(
      status = 'started',
      assigned_worker = ?,
      last_assigned_worker = ?,
      assigned_cluster = ?,
      first_started_at = NOW())",
                    worker, worker, maybe_cluster.transform(at_most(128)));
}

Result<void, DatabaseError> mark_first_party_minimax_h3_job_succeeded(Transactor db, const InferenceJobToken& job,
                                                                      const MediaFileToken& result,
                                                                      WorkerTimings timings) {
  return update_job(db, job, unless_ended,
                    fmt::format(R"({}
      on_success_result_entity_type = 'media_file',
      on_success_result_entity_token = ?,
      success_execution_millis = ?,
      success_inference_execution_millis = ?)",
                                succeeded),
                    result, timings.maybe_execution_millis, timings.maybe_inference_execution_millis);
}

Result<void, WalletRefundError> mark_first_party_minimax_h3_job_failed(
    const mysql::Pool& mysql, const InferenceJobToken& job,
    std::optional<FrontendFailureCategory> frontend_failure_category, const std::optional<std::string>& failure_reason,
    const std::optional<std::string>& internal_debugging_failure_reason, WorkerTimings timings) {
  return end_and_refund(mysql, job, unless_ended, R"(
      status = 'complete_failure',
      frontend_failure_category = ?,
      failure_reason = ?,
      internal_debugging_failure_reason = ?,
      success_execution_millis = ?,
      success_inference_execution_millis = ?)",
                        frontend_failure_category, failure_reason.transform(at_most(512)),
                        internal_debugging_failure_reason.transform(at_most(512)), timings.maybe_execution_millis,
                        timings.maybe_inference_execution_millis);
}

// ---- users and staff ----

// True for jobs that our own worker hasn't claimed yet.
static const std::string is_unclaimed = fmt::format("status = 'pending' AND {}", is_first_party_minimax_h3_job);

static Result<void, WalletRefundError> cancel_if_unclaimed(const mysql::Pool& mysql, const InferenceJobToken& job,
                                                           std::string_view changes) {
  return end_and_refund(mysql, job, fmt::format("AND {}", is_unclaimed), changes);
}

Result<void, WalletRefundError> mark_generic_inference_job_cancelled_by_user(const mysql::Pool& mysql,
                                                                             const InferenceJobToken& job) {
  auto cancelled = fmt::format(R"(
      retry_at = IF(status IN ('pending', 'started', 'attempt_failed'), {}, retry_at),
      status = IF(status IN ('pending', 'started', 'attempt_failed'), 'cancelled_by_user', status),
      is_dismissed_by_user = TRUE)",
                               reservation_or_null);
  TRY(cancel_if_unclaimed(mysql, job, cancelled));
  TRY(update_job(mysql, job, always, cancelled));
  return {};
}

// Begins with the newest jobs, because only those are listed.
Result<void, DatabaseError> dismiss_finished_jobs_for_user(Transactor db, const UserToken& user) {
  TRY(db.execute(R"(
      UPDATE generic_inference_jobs
      SET is_dismissed_by_user = TRUE
      WHERE maybe_creator_user_token = ?
        AND status IN ('dead', 'cancelled_by_system', 'cancelled_by_user', 'complete_failure', 'complete_success')
        AND created_at > DATE_SUB(NOW(), INTERVAL 36 HOUR)
        AND NOT is_dismissed_by_user
      ORDER BY created_at DESC
      LIMIT 1000)",
                 user));
  return {};
}

// Returns the condition for these jobs, and its values.
static std::pair<std::string, mysql::Parameters> jobs_to_kill(const std::set<KillableStatus>& statuses,
                                                              const KillJobsTarget& target,
                                                              std::optional<uint8_t> maybe_highest_priority_level) {
  std::pair jobs(fmt::format("status IN ({})", mysql::placeholders(statuses.size())),
                 mysql::Parameters(statuses.begin(), statuses.end()));
  auto only = [&](std::string_view condition, mysql::Parameter value) {
    jobs.first += condition;
    jobs.second.push_back(std::move(value));
  };
  if (maybe_highest_priority_level) only(" AND priority_level <= ?", *maybe_highest_priority_level);
  match(
      target, [](AllJobs) {}, [&](InferenceCategory category) { only(" AND inference_category = ?", category); },
      [&](InferenceModelType type) { only(" AND maybe_model_type = ?", type); });
  return jobs;
}

// If a job can't be refunded, it isn't cancelled. The other jobs are, and then the error is returned.
static Result<void, WalletRefundError> kill_unclaimed_jobs(const mysql::Pool& mysql, const std::string& condition,
                                                           const mysql::Parameters& values) {
  auto jobs = TRY(Transactor(mysql).fetch_all<InferenceJobToken>(
      fmt::format("SELECT token FROM generic_inference_jobs WHERE {} AND {}", condition, is_unclaimed), values));
  Result<void, WalletRefundError> outcome;
  for (const auto& job : jobs)
    if (auto killed = cancel_if_unclaimed(mysql, job, "status = 'cancelled_by_system'"); !killed)
      outcome = std::move(killed);
  return outcome;
}

Result<void, WalletRefundError> kill_generic_inference_jobs(const mysql::Pool& mysql,
                                                            const std::set<KillableStatus>& statuses,
                                                            const KillJobsTarget& target,
                                                            std::optional<uint8_t> maybe_highest_priority_level) {
  if (statuses.empty()) return {};
  auto [condition, values] = jobs_to_kill(statuses, target, maybe_highest_priority_level);
  // Cancel the unclaimed jobs first. The statement below then also cancels those that were claimed in the meantime.
  auto outcome = kill_unclaimed_jobs(mysql, condition, values);
  TRY(Transactor(mysql).execute(
      fmt::format("UPDATE generic_inference_jobs SET status = 'cancelled_by_system' WHERE {} AND ({}) IS NOT TRUE",
                  condition, is_unclaimed),
      std::move(values)));
  return outcome;
}

}  // namespace mysql_queries
