#include "lib/deprecated/http_server_common/request.h"
#include "lib/random/random.h"
#include "lib/runtime/anonymous_callers.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/mail_dispatch_jobs.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user_password_resets/user_password_resets.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/account_errors.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/password_reset_email.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct PasswordResetRequestedRequest {
  std::string username_or_email;
};

// Stores the reset code, and a job for the mail worker, which sends a second email besides the one sent below.
Result<void, DatabaseError> grant_reset(const mysql::Pool& mysql, const mysql_queries::UserRecordForLogin& user,
                                        const std::string& code, const std::string& ip_address) {
  TRY(log_failure(LogLevel::Error, "Error creating password reset",
                  mysql_queries::create_password_reset(mysql, user.token, code, user.password_version, ip_address)));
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

// The response doesn't reveal whether the account exists, and neither do the limits on emails: the limit for anonymous
// callers is checked before the lookup, and an account that has reached its own limit gets the usual response.
Result<http::Response, PasswordResetRequestedErrorResponse> request_password_reset(
    Call& call, PasswordResetRequestedRequest request) {
  const auto& server = call.server;
  if (!runtime::may_call_third_parties()) return fail(PasswordResetRequestedRequestError::Internal);
  auto user = log_failure(LogLevel::Warn, "Password reset user lookup error",
                          mysql_queries::lookup_user_for_login(server.mysql, trim(request.username_or_email)));
  if (!user) return fail(PasswordResetRequestedRequestError::NoSuchUser);
  if (!*user || !server.rate_limiters.password_reset.rate_limit_client((*user)->token.text))
    return simple_json_success();

  auto code = crockford_entropy_lower(32);
  TRY(grant_reset(server.mysql, **user, code, get_request_ip(call.request)));
  log_info("Sending password reset email...");
  auto branding = get_request_domain_branding(call.request).value_or(DomainBranding::ZentileSite);
  auto sent =
      send_password_reset_email(server.email, (*user)->email_address, code, branding, server.server_environment);
  if (sent) return simple_json_success();
  log_error("Internal error: {}", sent.error().display());
  return fail(sent.error());
}

}  // namespace

http::Response password_reset_request_handler(Call& call) { return answer(call, request_password_reset); }
