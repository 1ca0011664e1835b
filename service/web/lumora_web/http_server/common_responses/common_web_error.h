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
    UncaughtServerError,
    UncaughtServerErrorWithInternalMessage,
  };

  CommonWebError(Kind kind) : kind_(kind) {}
  CommonWebError(Error cause) : kind_(UncaughtServerError), cause_(std::make_shared<Error>(std::move(cause))) {}
  template <Displayable E>
  requires(!std::same_as<E, Error> && !std::same_as<E, CommonWebError>) CommonWebError(const E& cause)
      : CommonWebError(Error(cause)) {}
  CommonWebError(const HttpUserSessionPayloadError& error);  // a forged session is the client's fault
  CommonWebError(const SessionCheckerError& error);          // whatever is wrong with a session: not authorized

  static CommonWebError bad_input(std::string message);
  // A 400 whose body is the handler's own record.
  template <class Record>
  static CommonWebError bad_input_tailored(const Record& body) {
    CommonWebError error(BadInputTailoredResponse);
    error.message_ = json::write(body);
    return error;
  }
  static CommonWebError content_policy_rejected(std::string message);
  template <Displayable E>
  static CommonWebError from_error(const E& cause) {
    return CommonWebError(Error(cause));
  }
  // The message shows in logs and alerts, never to the client.
  static CommonWebError from_error_with_message(std::string internal_message, Error cause);
  static CommonWebError server_error_with_message(std::string_view message);

  Kind kind() const { return kind_; }
  const std::string& message() const { return message_; }
  const Error* cause() const { return cause_.get(); }
  int status_code() const;
  http::Response error_response() const;  // with the error attached, for the alerts
  std::string display() const;
  std::string debug() const;

 private:
  Kind kind_;
  std::string message_;  // of the kinds that carry one; the body of a tailored answer
  std::shared_ptr<const Error> cause_;
};

// {"success":false,"error_reason":"..."}, the body of many endpoints' own errors.
http::Response to_simple_json_error(std::string_view message, int status);
// For their handlers: the same errors, answered with such a body.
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
