#include "lib/deprecated/http_server_common/request.h"
#include "lib/passwords/bcrypt.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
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

Result<PasswordResetLookupInfo, PasswordResetRedemptionErrorResponse> find_reset(Transactor db,
                                                                                 std::string_view reset_token) {
  auto reset = log_failure(Error, "lookup error", mysql_queries::lookup_password_reset_request(db, reset_token));
  if (!reset) return fail(InvalidRedemption);
  if (*reset) return **std::move(reset);
  log_warn("No such reset request.");
  return fail(InvalidRedemption);
}

// Locks the reset code only after hashing the password, because hashing may have to wait for its turn. The code stays
// locked until the new password is stored, so it works only once.
Result<UserToken, PasswordResetRedemptionErrorResponse> redeem(const mysql::Pool& mysql, std::string_view reset_token,
                                                               const std::string& new_password,
                                                               const std::string& ip_address) {
  TRY(find_reset(mysql, reset_token));
  auto password_hash = bcrypt_hash_password(new_password);
  if (!password_hash) {
    log_error("password hash error: {}", password_hash.error().display());
    return fail(Internal);
  }
  auto transaction = log_failure(Error, "lookup error", mysql.begin());
  if (!transaction) return fail(InvalidRedemption);
  auto reset = TRY(find_reset(*transaction, reset_token));
  TRY(log_failure(Error, "password reset error",
                  mysql_queries::change_password_from_password_reset(*transaction, reset, *password_hash, ip_address)));
  TRY(log_failure(Error, "password reset error", transaction->commit()));
  return reset.user_token;
}

Result<http::Response, PasswordResetRedemptionErrorResponse> redeem_password_reset(
    Call& call, PasswordResetRedemptionRequest request) {
  std::string password(trim(request.new_password));
  if (password != trim(request.new_password_validation)) return fail(PasswordsDoNotMatch);
  if (!validate_passwords(password, password)) return fail(PasswordTooShort);

  const auto& mysql = call.server.mysql;
  auto ip_address = get_request_ip(call.request);
  auto user = TRY(redeem(mysql, request.reset_token, password, ip_address));
  auto session =
      TRY(log_failure(Error, "error creating session", mysql_queries::create_user_session(mysql, user, ip_address)));
  return TRY(signed_in(call, session, user));
}

}  // namespace

http::Response password_reset_redeem_handler(Call& call) { return answer(call, redeem_password_reset); }
