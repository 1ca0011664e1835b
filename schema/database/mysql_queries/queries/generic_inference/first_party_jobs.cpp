/*
 * Lets workers claim Minimax H3 jobs and reads the details of such jobs. A claim is a row lock in
 * the caller's transaction, so it lasts no longer than that transaction.
 */
#include "schema/database/mysql_queries/queries/generic_inference/first_party_jobs.h"

namespace mysql_queries {

Result<std::optional<PendingFirstPartyMinimaxH3Job>, DatabaseError>
select_pending_first_party_minimax_h3_job_for_update(mysql::Transaction& transaction, FirstPartyMinimaxH3Model model) {
  // SKIP LOCKED passes over rows that others have locked instead of waiting for them. If jobs 1
  // and 2 are pending and 1 is locked, this returns 2.
  return Transactor(transaction)
      .fetch_optional<PendingFirstPartyMinimaxH3Job>(R"(
      SELECT token AS job_token, maybe_prompt_token
      FROM generic_inference_jobs
      WHERE job_type = ? AND status = 'pending'
      ORDER BY id ASC
      LIMIT 1
      FOR UPDATE SKIP LOCKED)",
                                                     job_type_of(model));
}

Result<std::optional<FirstPartyMinimaxH3JobDetails>, DatabaseError> get_first_party_minimax_h3_job_by_token(
    Transactor db, const InferenceJobToken& job) {
  // The condition on the job type is inserted as SQL text, while the token is bound as a
  // parameter.
  auto sql = fmt::format(R"(
      SELECT
        token AS job_token,
        status,
        job_type,
        maybe_creator_user_token,
        maybe_creator_anonymous_visitor_token,
        creator_ip_address,
        maybe_prompt_token,
        maybe_debug_log_event_token,
        platform_type AS maybe_platform_type,
        maybe_wallet_ledger_entry_token,
        on_success_result_entity_token AS maybe_result_media_file_token
      FROM generic_inference_jobs
      WHERE token = ? AND {})",
                         is_first_party_minimax_h3_job);
  return db.fetch_optional<FirstPartyMinimaxH3JobDetails>(sql, job);
}

}  // namespace mysql_queries
