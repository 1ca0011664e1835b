#pragma once
// Functions for the tables mail_dispatch_jobs and speech_synth_jobs. Workers list their jobs without locks, so several
// workers may see the same job. claim_job() decides which of them processes it.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/jobs.h"

namespace mysql_queries {

// The condition for jobs that a worker may start. A job that was started is never due again, even if its worker has
// died. Otherwise, its work could be done twice. The status is compared as text, so that the server can use the key,
// and as bytes, like in claim_job(). With only the first comparison, jobs whose status ends in a blank would fill every
// batch, but never be claimed.
inline constexpr std::string_view job_is_due =
    "status IN ('pending', 'attempt_failed') AND CAST(status AS BINARY) IN ('pending', 'attempt_failed')"
    " AND (retry_at IS NULL OR retry_at < NOW())";

// Marks the job as started and counts the attempt. Returns false if the job is no longer waiting. `assignments` are
// added to the UPDATE, each followed by a comma. They still see the old values of the row.
Result<bool> claim_job(const mysql::Pool& pool, std::string_view table, uint64_t id, std::string_view assignments = {},
                       mysql::Parameters values = {});

// Updates the job, whatever its status is.
Result<void> update_job(Transactor db, std::string_view table, uint64_t id, std::string_view assignments,
                        mysql::Parameters values);

// Returns the status after a failed attempt. `attempt_count` is the value from when the job was listed, so it doesn't
// include this attempt.
inline JobStatusPlus status_after_failure(int64_t attempt_count, int64_t max_attempts) {
  return attempt_count >= max_attempts ? JobStatusPlus::Dead : JobStatusPlus::AttemptFailed;
}

}  // namespace mysql_queries
