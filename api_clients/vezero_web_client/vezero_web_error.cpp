/*
 * Sorts Vezero's error responses into kinds of failure by looking for known phrases in the body.
 * What matches none of them stays uncategorized and keeps its status and body.
 */
#include "api_clients/vezero_web_client/vezero_web_error.h"

#include "lib/text/text.h"

using enum ApiFailure::Kind;

VezeroWebError categorize_vezero_web_error(int status, const std::string& body) {
  // Comes first and applies to every status. Lowering the body lets "CREDITS NOT ENOUGH" match.
  if (to_lower(body).contains("credits not enough")) return ApiFailure::of_answer(BillingError, status, body);
  auto says = [&](std::string_view rule, std::string_view key) {
    // The rule's wording doesn't name the field, so the key must occur as well.
    return status == 400 && body.contains(rule) && body.contains(key);
  };
  if (says("String must contain at most", R"("prompt")")) return refused_by_vezero(PromptIsTooLong, status, body);
  if (says("Array must contain at most", R"("uploadedUrls")")) return refused_by_vezero(TooManyUrls, status, body);
  return ApiFailure::uncategorized(status, body);
}

VezeroWebError refused_by_vezero(ApiFailure::Kind kind, int status, const std::string& body) {
  return ApiFailure{kind, status, body}.showing({{"raw_body", quoted_in_full(body)}});
}

std::unexpected<VezeroWebError> invalid_field(std::string_view field, std::string_view raw_value, std::string reason) {
  return std::unexpected<VezeroWebError>(ApiFailure{.kind = InvalidRequestField, .message = reason}.showing(
      {{"field", quoted_text(field)}, {"raw_value", quoted_in_full(raw_value)}, {"reason", quoted_text(reason)}}));
}
