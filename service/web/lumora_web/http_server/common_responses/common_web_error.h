#pragma once
// The error that handlers, guards and shared handler functions return: it fixes the status and the JSON body that the
// client gets, and carries the cause of a server error to the alerts.
//
//   return fail(CommonWebError::NotAuthorized);
//   return fail(CommonWebError::bad_input("title is too long"));
//   auto row = TRY(find_row(db, token));   // an error of the layers below becomes an uncaught server error
#include <memory>
#include <string>

#include "lib/http_server/http_server.h"
#include "lib/json/json.h"

struct HttpUserSessionPayloadError;
struct SessionCheckerError;

class CommonWebError {
 public:
  enum Kind : uint8_t {
    BadInputWithSimpleMessage,
    BadInputTailoredResponse,
    NotAuthorized,
    NotFound,
    PaymentRequired,
    Forbidden,
    ContentPolicyRejected,
    ContentPolicyRejectedWithMessage,
    TooManyRequests,
    TooManyRequestsWithMessage,
    UncaughtServerError,
    UncaughtServerErrorWithInternalMessage,
  };

  CommonWebError(Kind kind) : kind_(kind) {}
  CommonWebError(Error cause);
  template <Displayable E>
  requires(!std::same_as<E, Error> && !std::same_as<E, CommonWebError>) CommonWebError(const E& cause)
      : CommonWebError(from_error(cause)) {}
  CommonWebError(const HttpUserSessionPayloadError& error);  // a forged session is the client's fault
  CommonWebError(const SessionCheckerError& error);          // whatever is wrong with a session: not authorized

  static CommonWebError bad_input(std::string message);
  // A 400 whose body is the handler's own record.
  template <class Record>
  static CommonWebError bad_input_tailored(const Record& body) {
    return {BadInputTailoredResponse, json::write(body)};
  }
  static CommonWebError content_policy_rejected(std::string message);
  static CommonWebError too_many_requests(std::string message);
  // A server error, whatever the cause would be by itself.
  static CommonWebError from_error(Error cause) { return cause; }
  template <Displayable E>
  static CommonWebError from_error(const E& cause) {
    if constexpr (requires { cause.debug(); }) return {Error(cause), cause.debug()};
    else return {Error(cause), debug_text_of(reflect::spelled_type<E>(), cause.display())};
  }
  // The message shows in logs and alerts, never to the client.
  template <Displayable E>
  static CommonWebError from_error_with_message(std::string internal_message, const E& cause) {
    auto error = from_error(cause);
    error.kind_ = UncaughtServerErrorWithInternalMessage;
    error.message_ = std::move(internal_message);
    return error;
  }
  static CommonWebError server_error_with_message(std::string_view message);

  Kind kind() const { return kind_; }
  const std::string& message() const { return message_; }
  const Error* cause() const { return cause_.get(); }
  const Error* cause_as_debug_text() const { return cause_as_debug_text_.get(); }  // which names a typed one
  int status_code() const;
  http::Response error_response() const;  // with the error attached, for the alerts
  std::string display() const;
  std::string debug() const;

 private:
  CommonWebError(Kind kind, std::string message) : kind_(kind), message_(std::move(message)) {}
  CommonWebError(Error cause, std::string debug_text);
  static std::string debug_text_of(std::string_view type_name, std::string_view display_text);

  Kind kind_;
  std::string message_;  // of the kinds that carry one; the body of a tailored answer
  std::shared_ptr<const Error> cause_, cause_as_debug_text_;
};

// {"success":false,"error_reason":"..."}, the body of many endpoints' own errors.
http::Response to_simple_json_error(std::string_view message, int status);
// For an answer with an endpoint's own error body: its cause goes to the log, while its alert tells only the status.
http::Response with_logged_cause(http::Response response, const CommonWebError& cause);
// The same errors, answered with the body of to_simple_json_error.
class SimpleWebError {
 public:
  template <std::convertible_to<CommonWebError> E>
  SimpleWebError(E&& error) : error_(std::forward<E>(error)) {}
  http::Response error_response() const;

 private:
  CommonWebError error_;
};
http::Response simple_json_success();
// To a multipart form that can't be read.
http::Response handle_multipart_error(const http::BodyError& error);
http::Response json_response(std::string body, int status = 200);
