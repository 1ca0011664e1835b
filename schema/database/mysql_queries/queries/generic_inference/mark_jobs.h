#pragma once
// Changes to the state of generation jobs. A token that no job has changes nothing, and is no error.
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/enums/models.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// ---- by webhooks and workers of the providers ----

// A late result counts even after a failure; a late failure never takes a result away.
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

// The reasons are trimmed and cut to 512 bytes.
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
// Neither report changes a job that has ended. A failure gives back what the job has cost.
Result<void, DatabaseError> mark_first_party_minimax_h3_job_succeeded(Transactor db, const InferenceJobToken& job,
                                                                      const MediaFileToken& result,
                                                                      WorkerTimings timings);
Result<void, WalletRefundError> mark_first_party_minimax_h3_job_failed(
    const mysql::Pool& mysql, const InferenceJobToken& job,
    std::optional<FrontendFailureCategory> frontend_failure_category, const std::optional<std::string>& failure_reason,
    const std::optional<std::string>& internal_debugging_failure_reason, WorkerTimings timings);

// ---- by users and staff: what our own worker has yet to claim costs nothing then ----

// Cancels a job that has not ended, and hides any from its user's list.
Result<void, WalletRefundError> mark_generic_inference_job_cancelled_by_user(const mysql::Pool& mysql,
                                                                             const InferenceJobToken& job);
// Hides the ended jobs of the last 36 hours.
Result<void, DatabaseError> dismiss_finished_jobs_for_user(Transactor db, const UserToken& user);

enum class KillableStatus : uint8_t { AttemptFailed, Pending, Started };
constexpr auto words_of(KillableStatus) { return words("attempt_failed", "pending", "started"); }
constexpr auto json_words_of(KillableStatus) { return words("failed", "pending", "started"); }
using AllJobs = std::monostate;
using KillJobsTarget = std::variant<AllJobs, InferenceCategory, InferenceModelType>;
// Cancels all such jobs; none when no status is given.
Result<void, WalletRefundError> kill_generic_inference_jobs(const mysql::Pool& mysql,
                                                            const std::set<KillableStatus>& statuses,
                                                            const KillJobsTarget& target,
                                                            std::optional<uint8_t> maybe_highest_priority_level);

}  // namespace mysql_queries
