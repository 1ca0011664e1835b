/*
 * Turns errors of lower layers into a CommonWebError, and that into a response for the client and
 * texts for the logs. The kind selects the status and the texts from one table; a message and a
 * cause may accompany it. error_response() writes only what the client may see, but attaches the
 * whole error to the response, whereas display() and debug() include the cause. SimpleWebError
 * keeps the status and writes a different body.
 */
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

#include "lib/http_server/form.h"
#include "lib/log/log.h"
#include "lib/request_filters/refusal.h"
#include "lib/result/match.h"
#include "lib/session_cookies/http_user_session_manager.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"

namespace {

// Separate from JsonErrorWithMessage so that the key `message` is absent, not empty. The fields
// are written in this order.
struct JsonErrorWithoutMessage {
  bool success = false;
  uint16_t error_code;
  std::optional<std::string> error_code_str;
};

struct JsonErrorWithMessage {
  bool success = false;
  uint16_t error_code;
  std::optional<std::string> error_code_str;
  std::string message;
};

struct ErrorKindFacts {
  std::string_view name, display;
  int status;
  bool has_message;
};

// Indexed by CommonWebError::Kind, so the rows must stay in the order of that enumeration. A
// display text ends with a colon and a blank if a message or cause follows it.
constexpr ErrorKindFacts kinds[] = {
    {"BadInputWithSimpleMessage", "Bad input: ", 400, true},
    {"BadInputTailoredResponse", "Bad input (tailored): ", 400, true},
    {"NotAuthorized", "Not authorized", 401, false},
    {"NotFound", "Not found", 404, false},
    {"PaymentRequired", "Payment required", 402, false},
    {"Forbidden", "Forbidden", 403, false},
    {"ContentPolicyRejected", "Content policy rejected", 403, false},
    {"ContentPolicyRejectedWithMessage", "Content policy rejected: ", 403, true},
    {"TooManyRequests", "Too many requests", 429, false},
    {"TooManyRequestsWithMessage", "Too many requests: ", 429, true},
    {"UncaughtServerError", "Server error: ", 500, false},
    {"UncaughtServerErrorWithInternalMessage", "Server error: ", 500, true},
    {"ServiceUnavailable", "Service unavailable", 503, false},
};

}  // namespace

// Both pointers share one Error at first. This relies on cause_ being declared before
// cause_as_debug_text_. They are either both set or both null, so the other methods only test
// cause_.
CommonWebError::CommonWebError(Error cause)
    : kind_(UncaughtServerError), cause_(std::make_shared<Error>(std::move(cause))), cause_as_debug_text_(cause_) {}

CommonWebError::CommonWebError(Error cause, std::string debug_text) : CommonWebError(std::move(cause)) {
  cause_as_debug_text_ = std::make_shared<Error>(std::move(debug_text));
}

std::string CommonWebError::debug_text_of(std::string_view type_name, std::string_view display_text) {
  return fmt::format("{}({})", type_name, quoted_in_full(display_text));
}

// Starts as a server error through from_error(), which doesn't come back to this constructor. A
// forged or unreadable session then replaces the whole object, including its cause.
CommonWebError::CommonWebError(const HttpUserSessionPayloadError& error) : CommonWebError(from_error(error)) {
  bool is_forged = error.signer_error && error.signer_error->kind == JwtSignerError::JwtVerifyError;
  if (is_forged || error.kind == HttpUserSessionPayloadError::HttpSessionHeaderError)
    *this = bad_input("invalid session");
}

// Here every payload error means 401, even one that the constructor above would turn into a 400 or
// 500. Other causes go through from_error() and stay server errors.
CommonWebError::CommonWebError(const SessionCheckerError& error)
    : CommonWebError(match(
          error.reason, [](const HttpUserSessionPayloadError&) { return CommonWebError(NotAuthorized); },
          [](const auto& cause) { return from_error(cause); })) {}

CommonWebError CommonWebError::bad_input(std::string message) {
  return {BadInputWithSimpleMessage, std::move(message)};
}

CommonWebError CommonWebError::content_policy_rejected(std::string message) {
  return {ContentPolicyRejectedWithMessage, std::move(message)};
}

CommonWebError CommonWebError::too_many_requests(std::string message) {
  return {TooManyRequestsWithMessage, std::move(message)};
}

// The message becomes the cause, not message_, so it reaches the logs but not the response.
CommonWebError CommonWebError::server_error_with_message(std::string_view message) {
  return CommonWebError(Error("ServerErrorWithMessage: " + quoted_in_full(message)));
}

int CommonWebError::status_code() const { return kinds[kind_].status; }

http::Response CommonWebError::error_response() const {
  auto status = static_cast<uint16_t>(status_code());
  std::string phrase(http::reason_phrase(status));
  std::string body;
  // message_ is sent only for the kinds named here. UncaughtServerErrorWithInternalMessage takes
  // the default branch, which keeps its internal message out of the body. A tailored message is
  // already JSON and is sent as it is.
  switch (kind_) {
    case BadInputTailoredResponse: body = message_; break;
    case BadInputWithSimpleMessage:
    case ContentPolicyRejectedWithMessage:
    case TooManyRequestsWithMessage: body = json::write(JsonErrorWithMessage{false, status, phrase, message_}); break;
    case ContentPolicyRejected:
      body = json::write(JsonErrorWithMessage{false, status, phrase, "Content rejected by policy"});
      break;
    default: body = json::write(JsonErrorWithoutMessage{false, status, phrase});
  }
  auto response = json_response(std::move(body), status);
  response.error = *this;
  return response;
}

std::string CommonWebError::display() const {
  std::string text(kinds[kind_].display);
  if (kinds[kind_].has_message) text += message_;
  if (kind_ == UncaughtServerErrorWithInternalMessage) text += ": ";
  if (cause_) text += cause_->display();
  return text;
}

std::string CommonWebError::debug() const {
  std::string text(kinds[kind_].name);
  // Printed without quoting, because the message is a JSON record.
  if (kind_ == BadInputTailoredResponse) return text + "(" + message_ + ")";
  if (!kinds[kind_].has_message && !cause_) return text;
  text += '(';
  if (kinds[kind_].has_message) text += quoted_in_full(message_);
  if (kinds[kind_].has_message && cause_) text += ", ";
  if (cause_) text += cause_as_debug_text_->debug();
  return text + ')';
}

http::Response json_response(std::string body, int status) {
  return {.status = status, .headers = {{"Content-Type", "application/json"}}, .body = std::move(body)};
}

http::Response to_simple_json_error(std::string_view message, int status) {
  return refusal(status, std::string(message));
}

http::Response with_logged_cause(http::Response response, const CommonWebError& cause) {
  response.error = Error(cause.debug());
  return response;
}

// Only a 400 passes on the error's own message; a 429 that has one still reads rate limited. The
// view may point into `error`, so it must not outlive it.
static std::string_view simple_reason(const CommonWebError& error) {
  switch (error.status_code()) {
    case 400: return error.message();
    case 401: return "unauthorized";
    case 404: return "not found";
    case 429: return "rate limited";
    default: return "server error";
  }
}

http::Response SimpleWebError::error_response() const {
  return with_logged_cause(to_simple_json_error(simple_reason(error_), error_.status_code()), error_);
}

http::Response handle_multipart_error(const http::BodyError& error) {
  using Kind = http::BodyError::Kind;
  log_error("Multipart error: {}", error.display());
  http::Response response{
      .status = 400, .headers = {{"Content-Type", "text/plain; charset=utf-8"}}, .body = "Payload error"};
  if (error.kind == Kind::BadForm) response.body = error.message;
  if (error.message == http::not_a_form) response.status = 415;
  // Storage failures are handled last because they override the status and body chosen above.
  // Their details are only logged.
  if (error.kind != Kind::Storage) return response;
  response.status = 500;
  response.body = "An error occurred processing field: file";
  return response;
}
