#pragma once
// Jobs for the worker that sends e-mails.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/payloads/mail_dispatch_job_args.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct InsertMailDispatchJobArgs {
  std::string uuid_idempotency_token;
  std::string destination_email_address;
  std::optional<UserToken> maybe_destination_user_token;
  EmailCategory email_category;
  std::optional<MailDispatchJobArgs> maybe_email_args;
  std::string ietf_language_tag;
  std::string ietf_primary_language_subtag;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string maybe_creator_ip_address;
  uint8_t priority_level = 0;  // jobs with the highest level are sent first
  bool is_debug_request = false;
  std::optional<std::string> maybe_routing_tag;  // trimmed and truncated to 32 bytes
};
Result<MailDispatchJobToken, DatabaseError> insert_mail_dispatch_job(Transactor db, InsertMailDispatchJobArgs job);

}  // namespace mysql_queries
