/*
 * Turns the failures of account endpoints into fixed JSON answers. Each group of errors consists
 * of an enumeration, a table of statuses and bodies, and an alias that binds both to AccountError.
 * An endpoint fails with an enumerator, AccountError keeps it, and error_response uses its number
 * as the index into the table. Enumerators and table entries must therefore stay in the same order
 * and number.
 */
#pragma once
// Errors of the account endpoints, each of which has its own JSON format:
//
//   return fail(LoginErrorType::InvalidCredentials);
//
// Any other error converts to the first value of the enumeration, the internal server error. Log it first, because its
// text is lost.
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

struct ErrorBody {
  int status;
  // Only a view, so the text must outlive it; the tables below use string literals, which last as
  // long as the program.
  std::string_view json;
};

// The table is a template argument taken by reference, so it must have static storage, like the
// inline arrays below. It also makes each alias a type of its own.
template <class Kind, const auto& bodies>
class AccountError {
 public:
  // Not explicit, so that an enumerator converts by itself when it is passed to fail.
  AccountError(Kind kind) : kind_(kind) {}
  // Initializes kind_ to zero, so the enumerator with the value 0 must remain the internal error
  // in each enumeration.
  template <Displayable E>
  AccountError(const E&) : kind_() {}
  http::Response error_response() const {
    // There is no check of the range. For example, InvalidCredentials is 2 and selects the third
    // entry of login_errors.
    const ErrorBody& body = bodies[static_cast<size_t>(kind_)];
    return json_response(std::string(body.json), body.status);
  }

 private:
  Kind kind_;
};

// When adding a value, add its body at the same position in login_errors.
enum class LoginErrorType : uint8_t { ServerError, AccountNeedsPassword, InvalidCredentials };
inline constexpr ErrorBody login_errors[] = {
    {500, R"({"success":false,"error_type":"ServerError","error_message":"server error"})"},
    {401, R"({"success":false,"error_type":"AccountNeedsPassword",)"
          R"("error_message":"account was created without a password; please try password reset"})"},
    {401, R"({"success":false,"error_type":"InvalidCredentials","error_message":"invalid credentials"})"},
};
using LoginErrorResponse = AccountError<LoginErrorType, login_errors>;

enum class PasswordResetRequestedRequestError : uint8_t { Internal, NoSuchUser };
// Both errors have the status 500, so clients can tell them apart only by kind.
inline constexpr ErrorBody password_reset_request_errors[] = {
    {500, R"({"success":false,"kind":"Internal"})"},
    {500, R"({"success":false,"kind":"NoSuchUser"})"},
};
using PasswordResetRequestedErrorResponse =
    AccountError<PasswordResetRequestedRequestError, password_reset_request_errors>;

enum class PasswordResetRedemptionError : uint8_t {
  Internal,
  InvalidRedemption,
  PasswordsDoNotMatch,
  PasswordTooShort
};
// Neighbouring literals are joined into one text, so the message of InvalidRedemption continues
// across the two raw strings without a line break.
inline constexpr ErrorBody password_reset_redemption_errors[] = {
    {500, R"({"success":false,"kind":"Internal","message":"An internal error occurred. Please try again later."})"},
    {400, R"({"success":false,"kind":"InvalidRedemption","message":"The redemption code is invalid, )"
          R"(has already been redeemed, or has been replaced by a newer code."})"},
    {400, R"({"success":false,"kind":"PasswordsDoNotMatch","message":"The passwords do not match."})"},
    {400, R"({"success":false,"kind":"PasswordTooShort","message":"The password is too short."})"},
};
using PasswordResetRedemptionErrorResponse =
    AccountError<PasswordResetRedemptionError, password_reset_redemption_errors>;
