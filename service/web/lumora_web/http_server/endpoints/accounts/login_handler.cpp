/*
 * Logs a user in with a name or email address and a password, or signs a staff member in as that
 * user. login looks the user up and checks the password; a match leads to open_session, and a
 * failure leads to try_impersonation_login, which takes the typed text as a one-time secret. Both
 * ways end in signed_in. If neither works, the caller gets the error of the password check, and
 * the reason for refusing the impersonation goes only to the log.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/passwords/bcrypt.h"
#include "lib/text/text.h"
#include "lib/time/time.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/staff_audit_logs/staff_audit_logs.h"
#include "schema/database/mysql_queries/queries/user_impersonation_requests/user_impersonation_requests.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/account_errors.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/session/signed_in.h"
#include "service/web/lumora_web/http_server/session/user_features.h"

using mysql_queries::log_failure, mysql_queries::UserRecordForLogin;
using enum LogLevel;
using enum LoginErrorType;

namespace {

struct LoginRequest {
  std::string username_or_email, password;
};

// The text is tried as typed first, because a hash may include the white space. " secret " is then
// tried as "secret", while text without surrounding white space isn't compared a second time.
Result<bool, PasswordConfirmError> is_password(const std::string& typed, const std::string& hash) {
  if (TRY(bcrypt_confirm_password(typed, hash))) return true;
  // Passwords that were changed or reset are stored without surrounding white space.
  std::string trimmed(trim(typed));
  return trimmed != typed && TRY(bcrypt_confirm_password(trimmed, hash));
}

Result<void, LoginErrorType> check_password(const std::string& typed, const std::string& hash) {
  auto matches = is_password(typed, hash);
  // A sentinel hash means there is no password to compare, so it gets its own answer before the
  // other errors become ServerError.
  if (!matches && matches.error().kind == PasswordConfirmError::HashIsSentinelValue) return fail(AccountNeedsPassword);
  if (!matches) {
    log_warn("Login hash comparison error: {}", matches.error().display());
    return fail(ServerError);
  }
  if (!*matches) return fail(InvalidCredentials);
  return {};
}

// Signs a staff member in as the user. Staff enter a one-time secret in place of the user's password.
Result<UserSessionToken> try_impersonation_login(const mysql::Pool& mysql, const UserToken& user,
                                                 const std::string& secret, const std::string& ip_address) {
  auto refuse = [](std::string why) {
    log_warn("{}", why);
    return fail(std::move(why));
  };
  auto request = TRY(
      log_failure(Warn, "Impersonation lookup error", mysql_queries::lookup_user_impersonation_request(mysql, secret)));
  if (!request) {
    // An ordinary mistyped password also ends here, so this isn't logged as a warning.
    log_info("No impersonation request found for provided token");
    return fail("no such impersonation request");
  }
  const auto& moderator = request->impersonator_user_token;
  if (request->is_redeemed) return refuse(fmt::format("Impersonation token already redeemed: {}", request->token));
  if (utc_now() > request->expires_at)
    return refuse(fmt::format("Impersonation token expired: {} (expired at {})", request->token,
                              format_rfc3339(request->expires_at)));
  if (request->impersonated_user_token != user)
    return refuse(fmt::format("Impersonation token user mismatch: token is for {} but login is for {}",
                              request->impersonated_user_token, user));
  // Read afresh, because the staff member may have been banned or lost the role after the request
  // was made.
  auto staff = TRY(log_failure(Warn, "Impersonator lookup error", mysql_queries::get_session_user(mysql, moderator)));
  if (!staff || staff->is_banned || !is_moderator(*staff))
    return refuse(fmt::format("Impersonation token of a former moderator: {}", request->token));
  log_info("Valid impersonation login: moderator={} impersonating={}", moderator, user);

  // The audit entry, the redemption and the session are committed together, so the session can't
  // exist without its entry.
  auto transaction = TRY(log_failure(Warn, "Failed to begin impersonation transaction", mysql.begin()));
  TRY(log_failure(
      Warn, "Failed to insert impersonation audit log",
      mysql_queries::insert_staff_audit_log(transaction, {.audit_action = StaffAuditAction::ImpersonateUserRedeem,
                                                          .maybe_entity_type = StaffAuditEntityType::User,
                                                          .maybe_entity_token = user.text,
                                                          .staff_user_token = moderator,
                                                          .staff_ip_address = ip_address})));
  // The check of is_redeemed above ran outside the transaction, so two logins with one secret can
  // both pass it. The update decides: the login that gets false here returns before the commit,
  // and its audit entry isn't kept.
  if (!TRY(log_failure(Warn, "Failed to mark impersonation token as redeemed",
                       mysql_queries::redeem_user_impersonation_request(transaction, secret, ip_address))))
    return refuse(fmt::format("Impersonation token already redeemed: {}", request->token));
  auto session =
      TRY(log_failure(Warn, "Failed to create impersonated session",
                      mysql_queries::create_impersonation_session(transaction, user, moderator, ip_address)));
  TRY(log_failure(Warn, "Failed to commit impersonation transaction", transaction.commit()));
  log_info("Impersonation session created: moderator={} as user={} session={}", moderator, user, session);
  return session;
}

// The password was checked against a hash read without a lock. Here the user is locked and the
// hash compared again, so that a password change in between doesn't leave a session opened with
// the old password. An empty optional marks that case and keeps it apart from database errors.
Result<UserSessionToken, LoginErrorResponse> open_session(const mysql::Pool& mysql, const UserRecordForLogin& user,
                                                          const std::string& ip_address) {
  using Session = std::optional<UserSessionToken>;
  auto session =
      TRY(log_failure(Warn, "login create session error",
                      mysql.transaction([&](mysql::Transaction& transaction) -> Result<Session, DatabaseError> {
                        auto locked = TRY(mysql_queries::lock_user(transaction, user.token));
                        if (!locked || locked->password_hash != user.password_hash) return std::nullopt;
                        return mysql_queries::create_user_session(transaction, user.token, ip_address);
                      })));
  if (!session) return fail(InvalidCredentials);  // the password has just been changed
  log_info("login session created for user: {} / {}", user.token, *session);
  // The session is already committed, so a failed enrollment is logged and doesn't stop the login.
  auto enrolled = enroll_in_studio(mysql, ip_address, user.token,
                                   UserSessionFeatureFlags::from_optional_str(user.maybe_feature_flags));
  if (!enrolled) log_warn("error enrolling in studio: {}", enrolled.error().debug());
  return *session;
}

Result<JsonReply<SignedInResponse>, LoginErrorResponse> login(Call& call, LoginRequest request) {
  const auto& mysql = call.server.mysql;
  auto user = TRY(
      log_failure(Warn, "Login lookup error", mysql_queries::lookup_user_for_login(mysql, request.username_or_email)));
  // An unknown and a banned user get the same answer as a wrong password, so the reply doesn't
  // tell them apart. Returning here also rules out impersonating a banned user.
  if (!user || user->is_banned) return fail(InvalidCredentials);
  log_info("login user found");

  auto ip_address = get_request_ip(call.request);
  // Impersonation is tried after any failed check, also when the account has no password, so staff
  // can get into such accounts too.
  if (auto right = check_password(request.password, user->password_hash); !right) {
    auto session = try_impersonation_login(mysql, user->token, request.password, ip_address);
    if (!session) return fail(right.error());
    return TRY(signed_in(call, *session, user->token));
  }
  auto session = TRY(open_session(mysql, *user, ip_address));
  return TRY(signed_in(call, session, user->token));
}

}  // namespace

http::Response login_handler(Call& call) { return answer(call, login); }
