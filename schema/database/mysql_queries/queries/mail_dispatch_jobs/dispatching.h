#pragma once
// Functions with which the mail worker claims and completes its jobs.
#include "schema/database/mysql_queries/job_tables.h"
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/mail_dispatch_jobs.h"

namespace mysql_queries {

struct AvailableMailDispatchJob {
  uint64_t id;
  MailDispatchJobToken token;
  std::string destination_email_address;
  uint16_t attempt_count;
  std::optional<std::string> maybe_routing_tag;  // only hosts whose names begin with this may send the mail
  EmailCategory email_category;
  std::optional<MailDispatchJobArgs> maybe_email_args;
};
// Returns the jobs that are due, oldest first. If `sort_by_priority` is set, jobs with a higher priority come before
// older ones. A row that can't be read is skipped and marked as failed, because it would otherwise be read again each
// time.
Result<std::vector<AvailableMailDispatchJob>> list_available_mail_dispatch_jobs(Transactor db, bool sort_by_priority,
                                                                                bool is_debug_request, uint32_t limit);

// Marks emails as failed if their reset codes have expired. If no worker has run for a long time, there may be millions
// of them. So this marks at most 5,000 at a time, and returns how many it found.
Result<size_t> fail_expired_password_resets(Transactor db);

// Returns false if another worker has already claimed the job.
Result<bool> mark_mail_dispatch_job_pending_and_grab_lock(const mysql::Pool& pool, uint64_t id, std::string_view worker,
                                                          std::string_view cluster);
Result<void> mark_mail_dispatch_job_successfully_done(Transactor db, uint64_t id);
// Unless the status is "dead", the job is due again in two minutes.
Result<void> mark_mail_dispatch_job_failure(Transactor db, uint64_t id, JobStatusPlus status, std::string_view reason);
Result<void> mark_mail_dispatch_job_completely_failed(Transactor db, uint64_t id, std::string_view reason);

}  // namespace mysql_queries
