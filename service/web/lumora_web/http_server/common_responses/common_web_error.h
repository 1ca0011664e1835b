#pragma once
// The error that handlers, guards and shared handler functions return. It determines the status and the JSON body of
// the response, and passes the cause of a server error on to the alerts.
//
//   return fail(CommonWebError::NotAuthorized);
//   return fail(CommonWebError::bad_input("title is too long"));
//   auto row = TRY(find_row(db, token));   // errors of lower layers become server errors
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
    ServiceUnavailable,
  };

  CommonWebError(Kind kind) : kind_(kind) {}
  CommonWebError(Error cause);
  template <Displayable E>
    requires(!std::same_as<E, Error> && !std::same_as<E, CommonWebError>)
  CommonWebError(const E& cause) : CommonWebError(from_error(cause)) {}
  CommonWebError(const HttpUserSessionPayloadError& error);  // 400 if forged or unreadable, otherwise 500
  CommonWebError(const SessionCheckerError& error);          // 401 for an invalid session, otherwise 500

  static CommonWebError bad_input(std::string message);
  // Returns a 400 with this record as its body.
  template <class Record>
  static CommonWebError bad_input_tailored(const Record& body) {
    return {BadInputTailoredResponse, json::write(body)};
  }
  static CommonWebError content_policy_rejected(std::string message);
  static CommonWebError too_many_requests(std::string message);
  // Always returns a server error, even for causes that the constructors convert to another status.
  static CommonWebError from_error(Error cause) { return cause; }
  template <Displayable E>
  static CommonWebError from_error(const E& cause) {
    if constexpr (requires { cause.debug(); }) return {Error(cause), cause.debug()};
    else return {Error(cause), debug_text_of(reflect::spelled_type<E>(), cause.display())};
  }
  // The message appears in logs and alerts, but not in the response.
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
  // Like cause(), but the message of a typed error also names its type.
  const Error* cause_as_debug_text() const { return cause_as_debug_text_.get(); }
  int status_code() const;
  http::Response error_response() const;  // contains this error, for the alerts
  std::string display() const;
  std::string debug() const;

 private:
  CommonWebError(Kind kind, std::string message) : kind_(kind), message_(std::move(message)) {}
  CommonWebError(Error cause, std::string debug_text);
  static std::string debug_text_of(std::string_view type_name, std::string_view display_text);

  Kind kind_;
  std::string message_;  // only for kinds that have one; the body if the kind is BadInputTailoredResponse
  std::shared_ptr<const Error> cause_, cause_as_debug_text_;
};

// Returns {"success":false,"error_reason":"..."}, the error body of many endpoints.
http::Response to_simple_json_error(std::string_view message, int status);
// Use this for a response with an endpoint's own error body. The cause is logged, but the alert contains only the
// status.
http::Response with_logged_cause(http::Response response, const CommonWebError& cause);
// A CommonWebError whose response has the body of to_simple_json_error().
class SimpleWebError {
 public:
  template <std::convertible_to<CommonWebError> E>
  SimpleWebError(E&& error) : error_(std::forward<E>(error)) {}
  http::Response error_response() const;

 private:
  CommonWebError error_;
};
// Returns the response to a multipart form that can't be read.
http::Response handle_multipart_error(const http::BodyError& error);
http::Response json_response(std::string body, int status = 200);

// The reply of endpoints that have nothing to return.
struct SimpleGenericJsonSuccess {
  bool success = true;
};

// A reply that the handler writes by itself, for example because it adds a cookie.
template <class Record>
struct JsonReply : http::Response {
  using Body = Record;
  JsonReply(const Record& record, int status = 200) : JsonReply(json_response(json::write(record), status)) {}
  // The response must contain the record, or an error. Another record's JsonReply doesn't convert.
  JsonReply(std::same_as<http::Response> auto response) : http::Response(std::move(response)) {}
};
