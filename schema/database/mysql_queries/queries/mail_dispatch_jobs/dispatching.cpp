/*
 * Takes mail jobs through their states. A worker lists the jobs that are due, claims one by its
 * id, and then marks it as done, as failed for now or as failed for good. Rows are fetched in a
 * raw form and converted one by one, so that a bad row doesn't spoil the whole list. Claiming and
 * marking pass the mail-specific assignments to claim_job and update_job. Password resets that are
 * too old are given up separately, in batches.
 */
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/dispatching.h"

#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/in_list.h"

namespace mysql_queries {

static constexpr std::string_view table = "mail_dispatch_jobs";

namespace {

// Keeps category and arguments as plain text, so that their content is only checked in read_job,
// where a failure concerns a single row.
struct AvailableMailDispatchJobRawInternal {
  uint64_t id;
  MailDispatchJobToken token;
  std::string destination_email_address;
  uint16_t attempt_count;
  std::optional<std::string> maybe_routing_tag;
  std::string email_category;
  std::optional<std::string> maybe_email_args;
};

}  // namespace

static Result<AvailableMailDispatchJob> read_job(const AvailableMailDispatchJobRawInternal& row) {
  auto category = from_str<EmailCategory>(row.email_category);
  if (!category) return fail("incorrect category: " + debug(category.error().message));
  // A NULL column is read as the JSON value null, which gives an empty optional instead of an
  // error.
  auto args = TRY(json::read<std::optional<MailDispatchJobArgs>>(row.maybe_email_args.value_or("null")));
  return AvailableMailDispatchJob{
      row.id, row.token, row.destination_email_address, row.attempt_count, row.maybe_routing_tag, *category, args};
}

Result<std::vector<AvailableMailDispatchJob>> list_available_mail_dispatch_jobs(Transactor db, bool sort_by_priority,
                                                                                bool is_debug_request, uint32_t limit) {
  // The id decides between equal priorities. If jobs 1, 2 and 3 have the priorities 5, 0 and 5,
  // they come as 1, 3, 2, or as 1, 2, 3 without sorting by priority.
  auto sql = fmt::format(R"(
      SELECT id, token, destination_email_address, attempt_count, maybe_routing_tag, email_category, maybe_email_args
      FROM mail_dispatch_jobs FORCE INDEX (status_priority_level_id)
      WHERE {} AND is_debug_request = ?
      ORDER BY {}
      LIMIT ?)",
                         job_is_due, sort_by_priority ? "priority_level DESC, id" : "id");
  auto rows = TRY(db.fetch_all<AvailableMailDispatchJobRawInternal>(sql, is_debug_request, limit));

  std::vector<AvailableMailDispatchJob> jobs;
  for (const auto& row : rows) {
    if (auto job = read_job(row)) {
      jobs.push_back(*std::move(job));
    } else {
      // Don't log the error: it may contain a password reset key.
      log_error("Gave up on mail job {}, because its row can't be read", row.id);
      (void)mark_mail_dispatch_job_completely_failed(db, row.id, job.error().message());
    }
  }
  return jobs;
}

// Finds the rows without locks, and then locks only these. An UPDATE with the conditions of the SELECT would also lock
// the jobs that other workers are about to claim.
Result<size_t> fail_expired_password_resets(Transactor db) {
  auto expired = TRY(db.fetch_all<uint64_t>(fmt::format(R"(
      SELECT id
      FROM mail_dispatch_jobs FORCE INDEX (status_priority_level_id)
      WHERE {} AND email_category = ? AND created_at < NOW() - INTERVAL 3 HOUR
      LIMIT 5000)",
                                                        job_is_due),
                                            EmailCategory::PasswordReset));
  // Checks the status again, because a worker may have claimed a job since the SELECT. Such a job
  // is left alone.
  TRY(execute_in(db, R"(
      UPDATE mail_dispatch_jobs FORCE INDEX (PRIMARY)
      SET status = ?, internal_debugging_failure_reason = 'The reset code has expired.', retry_at = NULL
      WHERE status IN ('pending', 'attempt_failed') AND id IN ({}))",
                 {JobStatusPlus::CompleteFailure}, expired));
  if (!expired.empty()) log_info("Gave up on {} emails, because their reset codes have expired", expired.size());
  // Counts the rows found, not those changed: if a worker claims one of 5 in between, this still
  // returns 5.
  return expired.size();
}

Result<bool> mark_mail_dispatch_job_pending_and_grab_lock(const mysql::Pool& pool, uint64_t id, std::string_view worker,
                                                          std::string_view cluster) {
  // Unlike the texts for update_job, this one must end with a comma. The start time is set while
  // the attempt count is 0 and kept afterwards. MySQL evaluates assignments from left to right, so
  // the count must not be raised before this one.
  return claim_job(pool, table, id, R"(
      assigned_worker = ?, assigned_cluster = ?, first_started_at = IF(attempt_count = 0, NOW(), first_started_at),)",
                   {worker, cluster});
}

Result<void> mark_mail_dispatch_job_successfully_done(Transactor db, uint64_t id) {
  // Clears what an earlier failed attempt may have left behind.
  return update_job(db, table, id, R"(
      status = ?, internal_debugging_failure_reason = NULL, retry_at = NULL, successfully_completed_at = NOW())",
                    {JobStatusPlus::CompleteSuccess});
}

// Trims first, so that outer whitespace doesn't use up the 512 bytes. The result is a view, so the
// reason must outlive its use.
static std::string_view shortened(std::string_view reason) { return truncate_bytes(trim(reason), 512); }

Result<void> mark_mail_dispatch_job_failure(Transactor db, uint64_t id, JobStatusPlus status, std::string_view reason) {
  return update_job(db, table, id,
                    "status = ?, internal_debugging_failure_reason = ?, retry_at = NOW() + INTERVAL 2 MINUTE",
                    {status, shortened(reason)});
}

Result<void> mark_mail_dispatch_job_completely_failed(Transactor db, uint64_t id, std::string_view reason) {
  return update_job(db, table, id, "status = ?, internal_debugging_failure_reason = ?, retry_at = NULL",
                    {JobStatusPlus::CompleteFailure, shortened(reason)});
}

}  // namespace mysql_queries
