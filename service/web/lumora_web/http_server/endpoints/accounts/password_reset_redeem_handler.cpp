/*
 * Exchanges a reset code for a new password and a new session. The passwords are checked first,
 * then the code is looked up to find its user, and the new password is hashed. Only then does a
 * transaction lock the user, look the code up again and make the changes. Sessions that it ended
 * are dropped from the session checker afterwards, and the user is signed in with the new one.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/passwords/bcrypt.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user_password_resets/user_password_resets.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/account_errors.h"
#include "service/web/lumora_web/http_server/session/signed_in.h"
#include "service/web/lumora_web/http_server/validations/accounts.h"

using mysql_queries::log_failure, mysql_queries::PasswordResetLookupInfo;
using enum LogLevel;
using enum PasswordResetRedemptionError;

namespace {

struct PasswordResetRedemptionRequest {
  std::string reset_token, new_password, new_password_validation;
};

// A failed query and an unknown code get the same error, and only the log tells them apart. The
// outer result stands for the query, the inner optional for the row.
Result<PasswordResetLookupInfo, PasswordResetRedemptionErrorResponse> find_reset(Transactor db,
                                                                                 std::string_view reset_token) {
  auto reset = log_failure(Error, "lookup error", mysql_queries::lookup_password_reset_request(db, reset_token));
  if (!reset) return fail(InvalidRedemption);
  if (*reset) return **std::move(reset);
  log_warn("No such reset request.");
  return fail(InvalidRedemption);
}

// The ended sessions are handed out of the transaction because the session checker must forget
// them after it. The list stays empty unless the account counts as taken over.
struct Redemption {
  UserSessionToken session;
  std::vector<UserSessionToken> ended_sessions;
};

// Returns true if someone else may have created the account, with the address of the user who received the code. Nobody
// pays for the account of someone else, and the programs of customers must not stop because a password was forgotten.
Result<bool, DatabaseError> is_taken_over(const Call& call, mysql::Transaction& transaction, const UserToken& user,
                                          bool is_email_confirmed) {
  // Each of three facts is enough to rule it out: a confirmed address, a request that comes with a
  // live session of this very user, or credits or payments. The first needs no query.
  if (is_email_confirmed) return false;
  auto session = call.server.session_checker.forgiving_get_session_token(call.request).value_or("");
  if (TRY(mysql_queries::is_own_live_session(transaction, session, user))) return false;
  return !TRY(mysql_queries::has_credits_or_payments(transaction, user));
}

// Returns nullopt if the code has just become invalid.
Result<std::optional<Redemption>, DatabaseError> redeem(const Call& call, mysql::Transaction& transaction,
                                                        const UserToken& user, std::string_view reset_token,
                                                        std::string_view password_hash) {
  // The lock comes before the second lookup. Of two requests with the same code, the later one
  // thus waits and then sees what the first one did to the code.
  auto locked = TRY(mysql_queries::lock_user(transaction, user));
  auto reset = TRY(mysql_queries::lookup_password_reset_request(transaction, reset_token));
  if (!locked || !reset) return std::nullopt;
  Redemption redemption;
  // Must come before the new session is created, which could otherwise be ended together with the
  // old ones.
  if (TRY(is_taken_over(call, transaction, user, locked->is_email_confirmed)))
    redemption.ended_sessions = TRY(mysql_queries::end_credentials(transaction, user));
  auto ip_address = get_request_ip(call.request);
  TRY(mysql_queries::change_password_from_password_reset(transaction, *reset, password_hash, ip_address));
  redemption.session = TRY(mysql_queries::create_user_session(transaction, user, ip_address));
  return redemption;
}

Result<JsonReply<SignedInResponse>, PasswordResetRedemptionErrorResponse> redeem_password_reset(
    Call& call, PasswordResetRedemptionRequest request) {
  std::string password(trim(request.new_password));
  // Spaces around either password don't count: " secret1 " matches "secret1", and the trimmed text
  // is what gets hashed.
  if (password != trim(request.new_password_validation)) return fail(PasswordsDoNotMatch);
  if (!validate_passwords(password, password)) return fail(PasswordTooShort);

  const auto& mysql = call.server.mysql;
  auto user = TRY(find_reset(mysql, request.reset_token)).user_token;
  // bcrypt is slow on purpose. Hashing here, after the first lookup and before the transaction,
  // spares the work for unknown codes and keeps the user's lock short.
  auto password_hash = bcrypt_hash_password(password);
  if (!password_hash) {
    log_error("password hash error: {}", password_hash.error().display());
    return fail(Internal);
  }
  auto redemption = TRY(log_failure(Error, "password reset error", mysql.transaction([&](auto& transaction) {
    return redeem(call, transaction, user, request.reset_token, *password_hash);
  })));
  if (!redemption) return fail(InvalidRedemption);
  // Must come after the transaction. While the rows still exist for others, a request could put an
  // ended session back into the cache.
  call.server.session_checker.delete_ended_sessions(redemption->ended_sessions);
  return TRY(signed_in(call, redemption->session, user));
}

}  // namespace

http::Response password_reset_redeem_handler(Call& call) { return answer(call, redeem_password_reset); }
