/*
 * Reports on the job queues of the older voices and stops waiting speech jobs in bulk. The
 * statistics and the bulk stop work on speech_synth_jobs, while the status lookup reads
 * tts_model_upload_jobs.
 */
#include "schema/database/mysql_queries/queries/tts/tts_jobs.h"

namespace mysql_queries {

// COUNT skips NULL, so each IF counts just the rows that match. The pending counts overlap: a
// pending job of priority 2 is in all three. An aggregate without GROUP BY returns one row even if
// no job matches, so fetch_one gets zeros then.
Result<PendingCountResult, DatabaseError> get_pending_speech_synth_job_detailed_stats(Transactor db) {
  return db.fetch_one<PendingCountResult>(R"(
      SELECT
        COALESCE((
          SELECT TIMESTAMPDIFF(SECOND, created_at, NOW())
          FROM speech_synth_jobs
          WHERE status = 'pending'
          ORDER BY id
          LIMIT 1
        ), 0) AS seconds_since_first,
        COUNT(IF(status = 'pending', 1, NULL)) AS pending_count,
        COUNT(IF(status = 'pending' AND priority_level > 0, 1, NULL)) AS pending_priority_nonzero_count,
        COUNT(IF(status = 'pending' AND priority_level > 1, 1, NULL)) AS pending_priority_gt_one_count,
        COUNT(IF(status = 'attempt_failed', 1, NULL)) AS attempt_failed_count
      FROM speech_synth_jobs
      WHERE status IN ('pending', 'attempt_failed'))");
}

static std::string_view jobs_to_kill(KillAction action) {
  switch (action) {
    case KillAction::AllPending: return "status = 'pending'";
    case KillAction::AllPendingAndFailed: return "status IN ('pending', 'attempt_failed')";
    case KillAction::ZeroPriorityPending: return "status = 'pending' AND priority_level = 0";
  }
  // Reached only if the value is none of the enumerators.
  std::abort();
}

Result<void, DatabaseError> kill_speech_synth_jobs(Transactor db, KillAction action) {
  // One statement changes all matching jobs. Jobs in other states are left alone.
  TRY(db.execute(
      fmt::format("UPDATE speech_synth_jobs SET status = 'complete_failure' WHERE {}", jobs_to_kill(action))));
  return {};
}

Result<std::optional<TtsUploadModelJobStatusRecord>, DatabaseError> get_tts_model_upload_job_status(
    Transactor db, std::string_view job_token) {
  return db.fetch_optional<TtsUploadModelJobStatusRecord>(R"(
      SELECT
        token AS job_token,
        status,
        attempt_count,
        on_success_result_token AS maybe_model_token,
        created_at,
        updated_at
      FROM tts_model_upload_jobs
      WHERE token = ?)",
                                                          job_token);
}

}  // namespace mysql_queries
