#include "schema/database/mysql_queries/queries/generic_inference/pending_provider_jobs.h"

#include "lib/hashing/hashing.h"
#include "lib/log/log.h"

namespace mysql_queries {

namespace {

struct RawRecord {
  PendingProviderJob job;
  bool has_platform_type;

  bool is_readable() const { return job.creator_set_visibility && (job.maybe_platform_type || !has_platform_type); }
};

}  // namespace

Result<std::vector<PendingProviderJob>, DatabaseError> list_pending_provider_jobs(
    Transactor db, InferenceJobExternalThirdParty provider) {
  // Without FORCE INDEX, the database might use the other index that begins with the provider, and read all of the
  // provider's finished jobs every few seconds.
  auto rows = TRY(db.fetch_all<RawRecord>(R"(
      SELECT
        token AS job_token,
        maybe_external_third_party_id AS request_id,
        maybe_creator_user_token,
        maybe_creator_anonymous_visitor_token,
        creator_ip_address,
        maybe_prompt_token,
        maybe_wallet_ledger_entry_token,
        creator_set_visibility,
        platform_type AS maybe_platform_type,
        created_at < NOW() - INTERVAL 1 DAY AS is_older_than_a_day,
        platform_type IS NOT NULL AS has_platform_type
      FROM generic_inference_jobs FORCE INDEX (maybe_external_third_party_status)
      WHERE maybe_external_third_party = ?
        AND status NOT IN ('complete_success', 'complete_failure')
        AND maybe_external_third_party_id IS NOT NULL
      LIMIT 25000)",
                                          provider));
  std::vector<PendingProviderJob> jobs;
  for (RawRecord& row : rows) {
    if (row.is_readable()) jobs.push_back(std::move(row.job));
    else log_warn("Pending job {} can't be read (unknown visibility or platform type), skipping", row.job.job_token);
  }
  return jobs;
}

Result<bool, DatabaseError> lock_pending_job(Transactor transaction, const InferenceJobToken& job) {
  auto is_pending = TRY(transaction.fetch_optional<bool>(R"(
      SELECT status NOT IN ('complete_success', 'complete_failure')
      FROM generic_inference_jobs
      WHERE token = ?
      FOR UPDATE)",
                                                         job));
  return is_pending.value_or(false);
}

Result<bool, DatabaseError> try_to_lock_provider_jobs(Transactor connection, InferenceJobExternalThirdParty provider) {
  TRY(connection.execute("SET SESSION wait_timeout = 900"));
  // All databases of the server share the names of locks, so the name contains a hash of the database's name. The hash
  // is computed here because newer versions of MySQL have no function MD5(). The name must be the same in all versions
  // of a worker. Otherwise, two of them would poll at once during an upgrade.
  auto database = TRY(connection.fetch_one<std::string>("SELECT DATABASE()"));
  auto name = fmt::format("poll {} {}", provider, md5_hash_bytes(database));
  // A lock that this connection already holds is not taken again, because it would then have to be released twice. The
  // wait of two seconds is for a process that is just ending.
  return connection.fetch_one<bool>("SELECT IF(IS_USED_LOCK(?) <=> CONNECTION_ID(), TRUE, GET_LOCK(?, 2) <=> 1)", name,
                                    name);
}

}  // namespace mysql_queries
