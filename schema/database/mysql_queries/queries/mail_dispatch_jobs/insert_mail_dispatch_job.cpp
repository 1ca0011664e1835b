/*
 * Queues an email as a pending job and returns the token generated for it.
 */
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/mail_dispatch_jobs.h"
#include "schema/public/enums/jobs.h"

namespace mysql_queries {

namespace {

// Adds the generated columns to those of the caller, so that one insert writes them all.
struct MailDispatchJobRow {
  MailDispatchJobToken token;
  JobStatusPlus status;
  InsertMailDispatchJobArgs job;
};

}  // namespace

Result<MailDispatchJobToken, DatabaseError> insert_mail_dispatch_job(Transactor db, InsertMailDispatchJobArgs job) {
  // Trims before cutting, so that leading spaces don't use up the 32 bytes.
  if (job.maybe_routing_tag) job.maybe_routing_tag = truncate_bytes(trim(*job.maybe_routing_tag), 32);
  MailDispatchJobRow row{MailDispatchJobToken::generate(), JobStatusPlus::Pending, std::move(job)};
  TRY(db.insert("mail_dispatch_jobs", row));
  return std::move(row.token);
}

}  // namespace mysql_queries
