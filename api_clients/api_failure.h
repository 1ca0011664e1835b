#pragma once
// How a call to Vezero, Grok, GMI Cloud, World Labs or Beeble fails. Each client has an error type of its own over this
// one record, so that messages tell whose failure it is.
#include "lib/reflect/words.h"

struct ApiFailure {
  enum class Kind : uint8_t {
    // Client: found before anything was sent.
    NoCookiesPresent,
    UrlParseError,
    InvalidRequest,
    InvalidRequestField,
    CannotReadLocalFileForUpload,
    // ApiSpecific: answers with a known meaning.
    Unauthorized,
    UnauthorizedSessionExpired,
    InsufficientCredits,  // ours at the provider, as the next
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
    // ApiGeneric: no answer, or one of no use.
    HttpError,
    CloudflareError,
    ResponseParseError,
    ResponseParseErrorWithBody,
    ParseErrorWithBodyOnNon200,
    UnexpectedResponseShape,
    UncategorizedBadResponseWithStatusAndBody,
    GoogleUploadFailed,
    // ApiBadRequest: what the partner site refuses.
    VideoGenerationViolation,
    PromptIsTooLong,
    TooManyUrls,
  };
  using Fields = std::initializer_list<std::pair<std::string_view, std::string>>;

  Kind kind;
  int status = 0;  // and body: of the answer, where there was one
  std::string body = {};
  std::string message = {};  // the provider's reason where it gave one, else ours
  std::string shown = {};    // what messages print behind the kind

  // To be shown as Kind { name: value }; the values are in their debug form already.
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
