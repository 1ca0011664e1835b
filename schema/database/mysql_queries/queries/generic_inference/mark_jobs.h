#pragma once
// Changes the state of generation jobs. If the job doesn't exist, these functions do nothing and return no error.
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/enums/models.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// ---- by webhooks and workers of the providers ----

// A result is stored even if the job has failed before. A failure is ignored if the job has a result.
Result<void, DatabaseError> mark_fal_generic_inference_job_successfully_done(
    Transactor db, const InferenceJobToken& job, const MediaFileToken& result,
    const std::optional<BatchGenerationToken>& maybe_batch);

struct JobResult {
  std::optional<InferenceResultType> maybe_entity_type;
  std::optional<std::string> maybe_entity_token;
  std::chrono::nanoseconds execution_duration{}, inference_duration{};
};
Result<void, DatabaseError> mark_generic_inference_job_successfully_done_by_token(Transactor db,
                                                                                  const InferenceJobToken& job,
                                                                                  const JobResult& result);

// The reasons are trimmed and truncated to 512 bytes.
Result<void, DatabaseError> mark_job_failed_by_token(
    Transactor db, const InferenceJobToken& job, std::string_view internal_debugging_failure_reason,
    const std::optional<std::string>& failure_reason = std::nullopt,
    std::optional<FrontendFailureCategory> frontend_failure_category = std::nullopt);

// ---- by our own worker (first_party_jobs.h) ----

Result<void, DatabaseError> mark_first_party_minimax_h3_job_started(Transactor db, const InferenceJobToken& job,
                                                                    const std::optional<std::string>& maybe_worker,
                                                                    const std::optional<std::string>& maybe_cluster);

struct WorkerTimings {
  std::optional<uint32_t> maybe_execution_millis, maybe_inference_execution_millis;
};
// Both functions do nothing if the job has already succeeded or failed. A failure also refunds what the job has cost.
Result<void, DatabaseError> mark_first_party_minimax_h3_job_succeeded(Transactor db, const InferenceJobToken& job,
                                                                      const MediaFileToken& result,
                                                                      WorkerTimings timings);
Result<void, WalletRefundError> mark_first_party_minimax_h3_job_failed(
    const mysql::Pool& mysql, const InferenceJobToken& job,
    std::optional<FrontendFailureCategory> frontend_failure_category, const std::optional<std::string>& failure_reason,
    const std::optional<std::string>& internal_debugging_failure_reason, WorkerTimings timings);

// ---- by users and staff; if our own worker hasn't claimed the job yet, its cost is refunded ----

// Cancels the job unless it has ended. In any case, hides it from its user's list.
Result<void, WalletRefundError> mark_generic_inference_job_cancelled_by_user(const mysql::Pool& mysql,
                                                                             const InferenceJobToken& job);
// Hides the ended jobs of the last 36 hours from the user's list. Each call hides up to 1000 jobs, the newest first.
Result<void, DatabaseError> dismiss_finished_jobs_for_user(Transactor db, const UserToken& user);

enum class KillableStatus : uint8_t { AttemptFailed, Pending, Started };
constexpr auto words_of(KillableStatus) { return words("attempt_failed", "pending", "started"); }
constexpr auto json_words_of(KillableStatus) { return words("failed", "pending", "started"); }
using AllJobs = std::monostate;
using KillJobsTarget = std::variant<AllJobs, InferenceCategory, InferenceModelType>;
// Cancels all jobs that match. If `statuses` is empty, cancels none.
Result<void, WalletRefundError> kill_generic_inference_jobs(const mysql::Pool& mysql,
                                                            const std::set<KillableStatus>& statuses,
                                                            const KillJobsTarget& target,
                                                            std::optional<uint8_t> maybe_highest_priority_level);

}  // namespace mysql_queries
