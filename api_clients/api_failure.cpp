/*
 * Builds the errors that the provider clients share and puts them into words. The factories fill
 * in a kind and the details to show, and debug and display_as later print these after the name of
 * the kind's group. The groups are ranges of Kind, so the order of that enum matters here.
 */
#include "api_clients/api_failure.h"

using enum ApiFailure::Kind;

// These words must stay in the order of the enumerators in Kind.
constexpr auto words_of(ApiFailure::Kind) {
  return words("NoCookiesPresent", "UrlParseError", "InvalidRequest", "InvalidRequestField",
               "CannotReadLocalFileForUpload", "Unauthorized", "UnauthorizedSessionExpired", "InsufficientCredits",
               "BillingError", "Forbidden", "NotFound", "RateLimited", "BadRequest", "IdempotencyConflict",
               "PromptModerated", "NsfwContentPolicyRejected", "BadWebhookUrl", "VideoHasTooManyFrames", "HttpError",
               "CloudflareError", "ResponseParseError", "ResponseParseErrorWithBody", "ParseErrorWithBodyOnNon200",
               "UnexpectedResponseShape", "UncategorizedBadResponseWithStatusAndBody", "GoogleUploadFailed",
               "VideoGenerationViolation", "PromptIsTooLong", "TooManyUrls");
}

namespace {

struct Group {
  std::string_view name, type_name;
};

// Compares with the first kind of the next group. RateLimited, for example, lies between
// Unauthorized and HttpError, so it is ApiSpecific. A new kind must be declared inside the range
// of its group.
Group group_of(ApiFailure::Kind kind) {
  if (kind < Unauthorized) return {"Client", "ClientError"};
  if (kind < HttpError) return {"ApiSpecific", "SpecificApiError"};
  if (kind < VideoGenerationViolation) return {"ApiGeneric", "GenericApiError"};
  return {"ApiBadRequest", "BadRequestApiError"};
}

}  // namespace

// Expects shown to be empty and at least one field, since the first field opens the brace. Status
// 500 and body "oops" give { status_code: 500, body: "oops" }.
ApiFailure ApiFailure::showing(Fields fields) && {
  for (const auto& [name, value] : fields) shown += fmt::format("{}{}: {}", shown.empty() ? " { " : ", ", name, value);
  shown += " }";
  return std::move(*this);
}

ApiFailure ApiFailure::of_text(Kind kind, std::string message) {
  return {.kind = kind, .message = message, .shown = fmt::format("({})", quoted_in_full(message))};
}

ApiFailure ApiFailure::of_answer(Kind kind, int status, std::string body) {
  return ApiFailure{kind, status, body}.showing(
      {{"status_code", std::to_string(status)}, {"body", quoted_in_full(body)}});
}

ApiFailure ApiFailure::uncategorized(int status, std::string body) {
  return of_answer(UncategorizedBadResponseWithStatusAndBody, status, std::move(body));
}

std::string ApiFailure::debug() const { return fmt::format("{}({}{})", group_of(kind).name, kind, shown); }

// For the client "Beeble" and InsufficientCredits with nothing to show, this gives
// "BeebleSpecificApiError: InsufficientCredits".
std::string ApiFailure::display_as(std::string_view client) const {
  return fmt::format("{}{}: {}{}", client, group_of(kind).type_name, kind, shown);
}
