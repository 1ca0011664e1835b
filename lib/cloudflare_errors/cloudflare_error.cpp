/*
 * Recognises Cloudflare's own responses by their status and by telltale texts in the body. The
 * order of the checks matters: a successful status ends the search, the challenge page is
 * recognised without Cloudflare's name, and everything after that requires the name.
 */
#include "lib/cloudflare_errors/cloudflare_error.h"

static bool contains_any(std::string_view body, std::initializer_list<std::string_view> texts) {
  return std::ranges::any_of(texts, [&](auto text) { return body.contains(text); });
}

std::optional<CloudflareError> filter_cloudflare_errors(int status, std::string_view body) {
  if (status >= 200 && status <= 299) return std::nullopt;
  if (status == 403 &&
      contains_any(body, {"challenge-platform", "challenge-error-text", "cType: 'managed'", "Just a moment..."}))
    return CloudflareError::ChallengeInterstitial403;
  if (!contains_any(body, {"cloudflare", "Cloudflare"})) return std::nullopt;
  switch (status) {
    case 301: return CloudflareError::MovedPermanently301;
    case 502: return CloudflareError::BadGateway502;
    case 504: return CloudflareError::GatewayTimeout504;
    case 524: return CloudflareError::TimeoutOccurred524;
  }
  // Reached by statuses without a case above. A 500 whose body has "cloudflare Error code 504"
  // therefore counts as a gateway timeout.
  if (contains_any(body, {"errorcode_504", "Gateway time-out", "Error code 504"}))
    return CloudflareError::GatewayTimeout504;
  return std::nullopt;
}
