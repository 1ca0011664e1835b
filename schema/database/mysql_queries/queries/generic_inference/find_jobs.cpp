/*
 * Looks up rows of generic_inference_jobs for different callers. Webhooks come with a provider's
 * id, repeated requests with a user's idempotency token, and staff with a user or a job token. The
 * lookups of one job return nullopt if nothing matches. The queries use aliases where a column and
 * the field that receives it have different names.
 */
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"

#include "schema/database/mysql_queries/log_failure.h"

namespace mysql_queries {

// Serves the lookups of all providers here. The provider must be compared along with the id, since
// two providers may give out the same id: "1" from Fal and "1" from Beeble are different jobs. A
// job without a provider has NULL in that column, which never equals a parameter.
static Result<std::optional<ProviderJobDetails>, DatabaseError> get_job_of(Transactor db,
                                                                           InferenceJobExternalThirdParty party,
                                                                           std::string_view id) {
  auto job = db.fetch_optional<ProviderJobDetails>(R"(
      SELECT
        token AS job_token,
        status,
        maybe_external_third_party AS external_third_party,
        maybe_external_third_party_id AS external_third_party_id,
        maybe_creator_user_token,
        maybe_creator_anonymous_visitor_token,
        creator_ip_address,
        maybe_prompt_token,
        maybe_debug_log_event_token,
        platform_type AS maybe_platform_type,
        created_at,
        updated_at
      FROM generic_inference_jobs
      WHERE maybe_external_third_party = ? AND maybe_external_third_party_id = ?)",
                                                   party, id);
  return log_failure(LogLevel::Warn, "error querying job record", std::move(job));
}

Result<std::optional<FalJobDetails>, DatabaseError> get_inference_job_by_fal_id(Transactor db,
                                                                                std::string_view request_id) {
  return get_job_of(db, InferenceJobExternalThirdParty::Fal, request_id);
}

Result<std::optional<BeebleJobDetails>, DatabaseError> get_inference_job_by_beeble_id(Transactor db,
                                                                                      std::string_view job_id) {
  return get_job_of(db, InferenceJobExternalThirdParty::Beeble, job_id);
}

Result<std::optional<InferenceJobToken>, DatabaseError> find_user_job_by_idempotency_token(
    Transactor db, const UserToken& user, std::string_view idempotency_token) {
  // The user is part of the condition, so a job that somebody else created with this idempotency
  // token isn't found.
  return db.fetch_optional<InferenceJobToken>(R"(
      SELECT token
      FROM generic_inference_jobs
      WHERE uuid_idempotency_token = ? AND maybe_creator_user_token = ?)",
                                              idempotency_token, user);
}

Result<std::vector<UserJobForModerationResult>, DatabaseError> list_user_jobs_for_moderation(Transactor db,
                                                                                             const UserToken& user) {
  // The inner join yields nothing for a token without a row in users, even if jobs refer to it.
  // The outer join keeps jobs without a wallet ledger entry, and their wle columns are NULL. The
  // order by id puts the job that was inserted last first.
  return log_failure(LogLevel::Warn, "list_user_jobs_for_moderation query error",
                     db.fetch_all<UserJobForModerationResult>(R"(
      SELECT
        j.status AS job_status,
        j.failure_reason AS job_failure_reason,
        wle.credits_delta,
        wle.maybe_linked_refund_ledger_token,
        j.on_success_result_entity_token AS on_success_result_media_token,
        j.token AS job_token,
        wle.token AS wallet_ledger_entry_token,
        wle.entry_type AS wallet_ledger_entry_type,
        j.maybe_external_third_party,
        j.maybe_external_third_party_id,
        j.created_at,
        j.updated_at
      FROM generic_inference_jobs AS j
      INNER JOIN users AS u ON j.maybe_creator_user_token = u.token
      LEFT OUTER JOIN wallet_ledger_entries AS wle ON wle.maybe_entity_ref = j.token
      WHERE u.token = ?
      ORDER BY j.id DESC)",
                                                              user));
}

Result<std::optional<JobForModeration>, DatabaseError> get_job_by_token_for_moderation(Transactor db,
                                                                                       const InferenceJobToken& job) {
  // The star selects the columns under their own names. Two fields have a maybe_ prefix that their
  // columns lack, so these columns are selected once more under the names of the fields.
  return db.fetch_optional<JobForModeration>(R"(
      SELECT generic_inference_jobs.*, job_type AS maybe_job_type, product_category AS maybe_product_category
      FROM generic_inference_jobs
      WHERE token = ?)",
                                             job);
}

}  // namespace mysql_queries
