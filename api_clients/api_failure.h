#pragma once
// An error from a call to Vezero, Grok, GMI Cloud, World Labs or Beeble. All of these clients use this record, but each
// has its own error type for it, so that messages name the provider.
#include "lib/reflect/words.h"

struct ApiFailure {
  enum class Kind : uint8_t {
    // Client: the error was found before anything was sent.
    NoCookiesPresent,
    UrlParseError,
    InvalidRequest,
    InvalidRequestField,
    CannotReadLocalFileForUpload,
    // ApiSpecific: the response has a known meaning.
    Unauthorized,
    UnauthorizedSessionExpired,
    // These two concern our own account at the provider, not a user's credits.
    InsufficientCredits,
    BillingError,
    Forbidden,
    NotFound,
    RateLimited,
    BadRequest,
    IdempotencyConflict,
    PromptModerated,
    NsfwContentPolicyRejected,
    BadWebhookUrl,
    VideoHasTooManyFrames,
    // ApiGeneric: there was no response, or no usable one.
    HttpError,
    CloudflareError,
    ResponseParseError,
    ResponseParseErrorWithBody,
    ParseErrorWithBodyOnNon200,
    UnexpectedResponseShape,
    UncategorizedBadResponseWithStatusAndBody,
    GoogleUploadFailed,
    // ApiBadRequest: Vezero rejected the order itself.
    VideoGenerationViolation,
    PromptIsTooLong,
    TooManyUrls,
  };
  using Fields = std::initializer_list<std::pair<std::string_view, std::string>>;

  Kind kind;
  int status = 0;  // status and body of the response, if there was one
  std::string body = {};
  std::string message = {};  // the provider's reason if it stated one, otherwise ours
  std::string shown = {};    // printed after the kind in messages

  // Makes messages show the error as Kind { name: value }. The values must already be in their debug form.
  ApiFailure showing(Fields fields) &&;
  static ApiFailure of_text(Kind kind, std::string message);             // Kind("message")
  static ApiFailure of_answer(Kind kind, int status, std::string body);  // Kind { status_code: 500, body: "" }
  static ApiFailure uncategorized(int status, std::string body);

  std::string debug() const;  // ApiSpecific(Unauthorized)

 protected:
  std::string display_as(std::string_view client) const;  // GrokSpecificApiError: Unauthorized
};

template <const std::string_view& client>
struct ApiFailureOf : ApiFailure {
  ApiFailureOf(ApiFailure failure) : ApiFailure(std::move(failure)) {}
  std::string display() const { return display_as(client); }
};
