#include "lib/deprecated/http_server_common/request.h"
#include "lib/random/random.h"
#include "lib/runtime/anonymous_callers.h"
#include "lib/smtp/message.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/mail_dispatch_jobs.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user_password_resets/user_password_resets.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/account_errors.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/password_reset_email.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure, mysql_queries::UserRecordForLogin;

namespace {

struct PasswordResetRequestedRequest {
  std::string username_or_email;
};

// Returns the key under which the emails to the user are limited. Each account has its own limit, so that nobody can
// use up that of another. But any number of accounts can have the same mailbox if their addresses also contain a name,
// so these share one limit.
std::string limiter_key_of(const UserRecordForLogin& user) {
  auto mailbox = smtp::Mailbox::parse(user.email_address);
  bool is_plain = !mailbox || mailbox->address == user.email_address;
  return is_plain ? user.token.text : to_lower(mailbox->address);
}

// Stores the reset code, and a job for the mail worker, which sends a second email besides the one sent below.
Result<void, DatabaseError> grant_reset(const ServerState& server, const UserRecordForLogin& user,
                                        const std::string& code, const std::string& ip_address) {
  const auto& mysql = server.mysql;
  TRY(log_failure(LogLevel::Error, "Error creating password reset",
                  mysql_queries::create_password_reset(mysql, user.token, code, user.password_version, ip_address)));
  // If the email below can't be sent, it doesn't count against its limit. The worker may still send the one of this
  // job, so the jobs have a limit of their own.
  if (!server.rate_limiters.password_reset.rate_limit_client("queued:" + limiter_key_of(user))) return {};
  mysql_queries::InsertMailDispatchJobArgs job{
      .uuid_idempotency_token = generate_random_uuid(),
      .destination_email_address = user.email_address,
      .maybe_destination_user_token = user.token,
      .email_category = EmailCategory::PasswordReset,
      .maybe_email_args = mysql_queries::MailDispatchJobArgs{mysql_queries::EmailJobPasswordResetArgs{code}},
      .ietf_language_tag = "en",
      .ietf_primary_language_subtag = "en",
      .maybe_creator_ip_address = ip_address,
      .priority_level = 1,
  };
  TRY(log_failure(LogLevel::Error, "Error inserting email job",
                  mysql_queries::insert_mail_dispatch_job(mysql, std::move(job))));
  return {};
}

// Stores the code even if the server can't send emails, because the mail worker has settings of its own.
Result<void> send_reset_code(const Call& call, const Result<PasswordResetSite>& site, const UserRecordForLogin& user) {
  auto code = crockford_entropy_lower(32);
  TRY(grant_reset(call.server, user, code, get_request_ip(call.request)));
  if (!site) return fail(site.error());
  log_info("Sending password reset email...");
  return send_password_reset_email(call.server.email, *site, user.email_address, code);
}

// The response doesn't reveal whether the account exists, and neither do the limits on emails: the limit for anonymous
// callers is checked before the lookup, an account that has reached its own limit gets the usual response, and if the
// server has no settings for emails, all requests get the same error.
Result<SimpleGenericJsonSuccess, PasswordResetRequestedErrorResponse> request_password_reset(
    Call& call, PasswordResetRequestedRequest request) {
  const auto& server = call.server;
  if (!runtime::may_call_third_parties()) return fail(PasswordResetRequestedRequestError::Internal);
  auto branding = get_request_domain_branding(call.request).value_or(DomainBranding::ZentileSite);
  auto site = log_failure(LogLevel::Error, "Password reset emails can't be sent",
                          password_reset_site(server.email, branding, server.server_environment));
  auto user = log_failure(LogLevel::Warn, "Password reset user lookup error",
                          mysql_queries::lookup_user_for_login(server.mysql, request.username_or_email));
  if (!user) return fail(PasswordResetRequestedRequestError::NoSuchUser);

  const auto& limiter = server.rate_limiters.password_reset;
  if (*user && limiter.rate_limit_client(limiter_key_of(**user))) {
    if (auto sent = send_reset_code(call, site, **user); site && !sent) {
      log_error("Internal error: {}", sent.error().display());
      // Otherwise, further attempts would get the usual response, but no email.
      limiter.uncount_client(limiter_key_of(**user));
      return fail(sent.error());
    }
  }
  if (!site) return fail(site.error());
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response password_reset_request_handler(Call& call) { return answer(call, request_password_reset); }
