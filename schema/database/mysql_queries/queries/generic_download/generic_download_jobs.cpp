/*
 * Stores download jobs and finds them again by idempotency token or by job token. Lookups return
 * nullopt if no row matches, which is different from a failed query.
 */
#include "schema/database/mysql_queries/queries/generic_download/generic_download_jobs.h"

#include "schema/database/mysql_queries/log_failure.h"

namespace mysql_queries {

namespace {

struct GenericDownloadJobRow {
  reflect::Flattened<NewGenericDownloadJob> job;
  // NewGenericDownloadJob has no status, so the first state of a row is set here and callers can't
  // choose another one.
  std::string status = "pending";
};

}  // namespace

Result<uint64_t, DatabaseQueryError> insert_generic_download_job(Transactor db, const NewGenericDownloadJob& job) {
  return TRY(db.insert("generic_download_jobs", GenericDownloadJobRow{.job = job})).last_insert_id;
}

Result<std::optional<DownloadJobToken>, DatabaseError> find_generic_download_job_by_idempotency_token(
    Transactor db, const UserToken& creator, std::string_view uuid_idempotency_token) {
  // The creator is part of the condition, so a job that another user created with the same
  // idempotency token is not returned.
  return db.fetch_optional<DownloadJobToken>(
      "SELECT token FROM generic_download_jobs WHERE uuid_idempotency_token = ? AND creator_user_token = ?",
      uuid_idempotency_token, creator);
}

Result<std::optional<GenericDownloadJobStatus>, DatabaseError> get_generic_download_job_status(
    Transactor db, const DownloadJobToken& job) {
  // The aliases give the columns the field names of GenericDownloadJobStatus. Rename both
  // together.
  auto found = db.fetch_optional<GenericDownloadJobStatus>(R"(
      SELECT
        token AS job_token,
        status,
        attempt_count,
        on_success_downloaded_entity_token AS maybe_downloaded_entity_token,
        on_success_downloaded_entity_type AS maybe_downloaded_entity_type,
        created_at,
        updated_at
      FROM generic_download_jobs
      WHERE token = ?)",
                                                           job);
  return log_failure(LogLevel::Warn, "error querying job record", std::move(found));
}

}  // namespace mysql_queries
