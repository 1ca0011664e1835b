#pragma once
// How the mail worker takes jobs and finishes them.
#include "schema/database/mysql_queries/job_tables.h"
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/mail_dispatch_jobs.h"

namespace mysql_queries {

struct AvailableMailDispatchJob {
  uint64_t id;
  MailDispatchJobToken token;
  std::string destination_email_address;
  uint16_t attempt_count;
  std::optional<std::string> maybe_routing_tag;  // how the names of the hosts begin that may send it
  EmailCategory email_category;
  std::optional<MailDispatchJobArgs> maybe_email_args;
};
// Those that are due, the oldest first. A row that can't be read is left out and marked as failed, or it would come
// back for ever.
Result<std::vector<AvailableMailDispatchJob>> list_available_mail_dispatch_jobs(Transactor db, bool sort_by_priority,
                                                                                bool is_debug_request, uint32_t limit);

// False: another worker has it.
Result<bool> mark_mail_dispatch_job_pending_and_grab_lock(const mysql::Pool& pool, uint64_t id, std::string_view worker,
                                                          std::string_view cluster);
Result<void> mark_mail_dispatch_job_successfully_done(Transactor db, uint64_t id);
// Unless the status is "dead", the job is due again in two minutes.
Result<void> mark_mail_dispatch_job_failure(Transactor db, uint64_t id, JobStatusPlus status, std::string_view reason);
Result<void> mark_mail_dispatch_job_completely_failed(Transactor db, uint64_t id, std::string_view reason);

}  // namespace mysql_queries
