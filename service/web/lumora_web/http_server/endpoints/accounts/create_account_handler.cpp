/*
 * Registers a user by email address and password and signs them in with the same request. The
 * input is checked first, with the faults collected by field, so that bad input costs neither a
 * bcrypt hash nor a database query. Then the account and its first session are written in one
 * transaction, and the referral is recorded after the commit. The sign-up event, the studio
 * enrolment and the signed-in reply follow, using the tokens from that transaction. Failures on
 * the way are turned into one response type, which picks the HTTP status and the messages for each
 * field.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/input_checks/input_checks.h"
#include "lib/log/log.h"
#include "lib/passwords/bcrypt.h"
#include "lib/text/slurs.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/new_account.h"
#include "service/web/lumora_web/http_server/session/signed_in.h"
#include "service/web/lumora_web/http_server/session/user_features.h"
#include "service/web/lumora_web/http_server/validations/accounts.h"

using mysql_queries::CreateAccountError, mysql_queries::log_failure;

namespace {

struct CreateAccountRequest {
  std::string username, password, password_confirmation, email_address;
  std::optional<UserSignupSource> signup_source;
  reflect::Flattened<ReferralFields> referral;
};

enum class CreateAccountErrorType : uint8_t { BadInput, EmailTaken, ServerError, UsernameReserved, UsernameTaken };
// The words stand in the order of the enumerators. Both lists must change together, or errors
// would be reported under the wrong word.
constexpr auto words_of(CreateAccountErrorType) {
  return words("BadInput", "EmailTaken", "ServerError", "UsernameReserved", "UsernameTaken");
}
using enum CreateAccountErrorType;

using FieldErrors = std::map<std::string, std::string>;

struct CreateAccountErrorBody {
  bool success = false;
  CreateAccountErrorType error_type;
  FieldErrors error_fields;
};

// Starts out as a `ServerError` without fields, and the constructors change that only for errors
// that the user can correct. TRY and `fail` rely on the implicit conversions to turn the errors of
// the called functions into this type.
struct CreateAccountErrorResponse {
  CreateAccountErrorType type = ServerError;
  FieldErrors fields = {};

  CreateAccountErrorResponse(CreateAccountErrorType type, FieldErrors fields) : type(type), fields(std::move(fields)) {}
  // Drops the error itself, so its text doesn't reach the client. It has to be logged before the
  // conversion, as is done for bcrypt.
  template <Displayable E>
  CreateAccountErrorResponse(const E&) {}
  // Values other than these two keep the defaults and so are answered with status 500.
  CreateAccountErrorResponse(CreateAccountError error) {
    if (error == CreateAccountError::UsernameIsTaken) *this = {UsernameTaken, {{"username", "username is taken"}}};
    if (error == CreateAccountError::EmailIsTaken) *this = {EmailTaken, {{"email_address", "email is taken"}}};
  }
  http::Response error_response() const {
    // Only `ServerError` gives 500. Taken, reserved and invalid values are the client's to change
    // and give 400.
    return json_response(json::write(CreateAccountErrorBody{false, type, fields}), type == ServerError ? 500 : 400);
  }
};

// If several things are wrong with a field, reports only the last one.
Result<void, CreateAccountErrorResponse> check(const CreateAccountRequest& request) {
  FieldErrors errors;
  if (auto valid = validate_username(request.username); !valid) errors["username"] = valid.error().message;
  if (auto valid = validate_passwords(request.password, request.password_confirmation); !valid)
    errors["password"] = valid.error().message;
  if (contains_slurs(request.username)) errors["username"] = "username contains slurs";
  if (!request.email_address.contains('@') || contains_control_characters(clean_email_address(request.email_address)))
    errors["email_address"] = "invalid email address";
  // Kept in a variable because it also decides the error type below. A reserved name together with
  // a bad password is reported as `UsernameReserved`, with messages for both fields.
  bool is_reserved = is_reserved_username(request.username);
  if (is_reserved) errors["username"] = "username is reserved";
  if (errors.empty()) return {};
  return fail(CreateAccountErrorResponse(is_reserved ? UsernameReserved : BadInput, std::move(errors)));
}

struct SignedUpUser {
  UserToken token;
  UserSessionToken session;
};

// Does the slow or independent work first, namely the hash and the referral lookup, so that the
// transaction spans only the two inserts.
Result<SignedUpUser, CreateAccountErrorResponse> create(const Call& call, const CreateAccountRequest& request) {
  auto password_hash = bcrypt_hash_password(request.password);
  if (!password_hash) {
    log_warn("Bcrypt error: {}", password_hash.error().display());
    return fail(password_hash.error());
  }
  // Needed twice: here to fill the account, and after the commit to record the referral under the
  // new user's token, which doesn't exist yet.
  auto referral = find_referral(call, request.referral);
  auto account = new_account(call, UserSignupMethod::EmailPassword, referral);
  account.display_name = trim(request.username);
  // Derived from the trimmed display name, so that one must be set first. " Foo " is shown as
  // "Foo" and stored as the username "foo".
  account.username = to_lower(account.display_name);
  account.email_address = clean_email_address(request.email_address);
  account.password_hash = *std::move(password_hash);
  // Without a source from the client, the value that `new_account` has set stays.
  if (request.signup_source) account.maybe_signup_source = request.signup_source;
  // Stores the session together with the account. Otherwise, the owner of the address could take over the account
  // before the session exists, and would not end it.
  constexpr std::string_view session_error = "create account session creation error ";
  auto transaction = TRY(log_failure(LogLevel::Warn, session_error, call.server.mysql.begin()));
  // A taken username or email address surfaces here and becomes a 400 through the converting
  // constructor. Returning at this point leaves the transaction uncommitted.
  auto created = TRY(create_account_generic(transaction, account));
  auto session = TRY(log_failure(LogLevel::Warn, session_error,
                                 mysql_queries::create_user_session(transaction, created.token, account.ip_address)));
  TRY(log_failure(LogLevel::Warn, session_error, transaction.commit()));
  log_info("new user id: {}", created.id);
  // Comes after the commit, so trouble with the referral can't undo the sign-up.
  record_referral(call, created.token, referral);
  return SignedUpUser{created.token, session};
}

Result<JsonReply<SignedInResponse>, CreateAccountErrorResponse> create_account(Call& call,
                                                                               CreateAccountRequest request) {
  TRY(check(request));
  const auto& mysql = call.server.mysql;
  auto [user, session] = TRY(create(call, request));
  log_info("new user session created");
  TRY(log_failure(LogLevel::Warn, "error publishing event",
                  mysql_queries::publish_firehose_event(mysql, {.event_type = FirehoseEventType::UserSignUp,
                                                                .maybe_target_user_token = user.text,
                                                                .maybe_target_entity_token = user.text,
                                                                .maybe_created_entity_token = user.text})));
  // The account is already committed, so a failure here is only logged and the user is still
  // signed in.
  auto enrolled = enroll_in_studio(mysql, get_request_ip(call.request), user);
  if (!enrolled) log_warn("error enrolling in studio: {}", enrolled.error().debug());
  // Passes on the session that was stored with the account, so the user needs no separate login.
  return TRY(signed_in(call, session, user));
}

}  // namespace

http::Response create_account_handler(Call& call) { return answer(call, create_account); }
