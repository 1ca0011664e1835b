/*
 * Handles the queue of speech jobs for the workers, from listing to the final status. A worker
 * lists the jobs that are due, claims one by its id, and then marks it as done, failed or dead.
 * Listing reserves nothing, so two workers can see the same job and the claim decides who gets it.
 * The state is kept in the table speech_synth_jobs, not in this code.
 */
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/conditions.h"
#include "schema/database/mysql_queries/queries/tts/synthesizing.h"

namespace mysql_queries {

static constexpr std::string_view table = "speech_synth_jobs";

// Takes the conditions by value because it appends the limit to their values. The limit must come
// last, since its placeholder is the last one in the statement. Without sort_by_priority the order
// is left to the database; with it, higher priorities come first and, among equals, smaller ids.
static Result<std::vector<AvailableSpeechSynthJob>, DatabaseError> select_jobs(Transactor db, Conditions conditions,
                                                                               bool sort_by_priority, uint32_t limit) {
  conditions.values.emplace_back(limit);
  auto sql = fmt::format(R"(
      SELECT
        id, token AS inference_job_token, uuid_idempotency_token, model_token, raw_inference_text, max_duration_seconds,
        creator_ip_address, maybe_creator_user_token, creator_set_visibility, attempt_count
      FROM speech_synth_jobs
      WHERE {} {}
      {}
      LIMIT ?)",
                         job_is_due, conditions.sql, sort_by_priority ? "ORDER BY priority_level DESC, id" : "");
  return db.fetch_all<AvailableSpeechSynthJob>(sql, std::move(conditions.values));
}

// Lists the jobs. If a row can't be read, lists them again without such rows, so that these can't fill the batch. Only
// the visibility can be unreadable. It is compared as bytes, like in the row reader, because a comparison of texts
// ignores trailing blanks.
static Result<std::vector<AvailableSpeechSynthJob>> list_readable_jobs(Transactor db, Conditions conditions,
                                                                       bool sort_by_priority, uint32_t limit) {
  // Passes a copy, so that the conditions are still intact and without a limit if a second query
  // is needed.
  auto jobs = select_jobs(db, conditions, sort_by_priority, limit);
  if (jobs || jobs.error().kind != DatabaseError::Kind::ColumnDecode) return jobs;
  log_warn("Leaving out speech jobs that can't be read: {}", jobs.error().display());
  constexpr auto known = all_variants<Visibility>();
  // This condition is applied before LIMIT. With a limit of 10, the second query still returns 10
  // jobs if that many readable ones are due.
  conditions.add_any_of("CAST(creator_set_visibility AS BINARY)", std::set(known.begin(), known.end()));
  return select_jobs(db, std::move(conditions), sort_by_priority, limit);
}

Result<std::vector<AvailableSpeechSynthJob>> list_available_speech_synth_jobs(Transactor db, uint32_t limit,
                                                                              bool is_debug_worker,
                                                                              bool sort_by_priority) {
  Conditions conditions;
  // Debug workers get only debug requests, and other workers get only the rest.
  conditions.add("is_debug_request = ?", is_debug_worker);
  return list_readable_jobs(db, std::move(conditions), sort_by_priority, limit);
}

Result<std::vector<AvailableSpeechSynthJob>> list_available_speech_synth_jobs_with_minimum_priority(
    Transactor db, uint8_t minimum_priority, uint32_t limit, bool is_debug_worker) {
  Conditions conditions;
  // The bound is inclusive: a minimum of 2 also lists jobs of priority 2.
  conditions.add("priority_level >= ?", minimum_priority);
  conditions.add("is_debug_request = ?", is_debug_worker);
  return list_readable_jobs(db, std::move(conditions), /*sort_by_priority=*/true, limit);
}

Result<bool> mark_speech_synth_job_pending_and_grab_lock(const mysql::Pool& pool, uint64_t id) {
  return claim_job(pool, table, id);
}

Result<void> mark_speech_synth_job_done(Transactor db, uint64_t id, const TtsResultToken& result,
                                        std::string_view worker) {
  // Clears the reason and the retry time that an earlier failed attempt may have left behind.
  return update_job(db, table, id, R"(
      status = ?, on_success_result_token = ?, last_assigned_worker = ?, failure_reason = NULL, retry_at = NULL)",
                    {JobStatusPlus::CompleteSuccess, result, worker});
}

// Shared by both kinds of failure. The retry_at argument becomes part of the SQL text and isn't
// bound as a value, so pass only fixed expressions, as both callers do.
static Result<void> mark_failed(Transactor db, uint64_t id, JobStatusPlus status, const SpeechSynthJobFailure& failure,
                                std::string_view retry_at) {
  auto assignments = fmt::format(R"(
      status = ?, failure_reason = ?, internal_debugging_failure_reason = ?, last_assigned_worker = ?, retry_at = {})",
                                 retry_at);
  return update_job(db, table, id, assignments,
                    {status, failure.reason, truncate_bytes(failure.internal_reason, 255), failure.worker});
}

Result<void> mark_speech_synth_job_failure(Transactor db, const AvailableSpeechSynthJob& job,
                                           const SpeechSynthJobFailure& failure, int32_t max_attempts) {
  // Uses the attempt count from when the job was listed, so pass the job as it was read.
  auto status = status_after_failure(job.attempt_count, max_attempts);
  return mark_failed(db, job.id, status, failure, "NOW() + INTERVAL 1 MINUTE");
}

Result<void> mark_speech_synth_job_permanently_dead(Transactor db, uint64_t id, const SpeechSynthJobFailure& failure) {
  // NULL clears any retry time, as no further attempt is planned.
  return mark_failed(db, id, JobStatusPlus::Dead, failure, "NULL");
}

}  // namespace mysql_queries
