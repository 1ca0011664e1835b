#pragma once
// What mail_dispatch_jobs and speech_synth_jobs have in common. Their workers list jobs without locks, so several may
// see the same one; the claim decides who gets it.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/jobs.h"

namespace mysql_queries {

// One that has been started never is again, even if its worker has died: that could do the work twice. The status
// is compared as text for the key, and as bytes for the claim: jobs with a trailing blank there would fill every batch.
inline constexpr std::string_view job_is_due =
    "status IN ('pending', 'attempt_failed') AND CAST(status AS BINARY) IN ('pending', 'attempt_failed')"
    " AND (retry_at IS NULL OR retry_at < NOW())";

// Starts the job and counts the attempt; false when it doesn't wait any more. Further assignments, each followed by a
// comma, still see the row as it was.
Result<bool> claim_job(const mysql::Pool& pool, std::string_view table, uint64_t id, std::string_view assignments = {},
                       mysql::Parameters values = {});

// Whatever its status is.
Result<void> update_job(Transactor db, std::string_view table, uint64_t id, std::string_view assignments,
                        mysql::Parameters values);

// By the attempts that the job had behind it when it was listed.
inline JobStatusPlus status_after_failure(int64_t attempt_count, int64_t max_attempts) {
  return attempt_count >= max_attempts ? JobStatusPlus::Dead : JobStatusPlus::AttemptFailed;
}

}  // namespace mysql_queries
