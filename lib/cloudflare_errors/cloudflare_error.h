#pragma once
#include <optional>
#include <string_view>

#include "lib/reflect/words.h"

// What the proxy in front of a partner's site answered in the site's place.
enum class CloudflareError : uint8_t {
  MovedPermanently301,
  ChallengeInterstitial403,
  BadGateway502,
  GatewayTimeout504,
  TimeoutOccurred524,
};
constexpr auto words_of(CloudflareError) {
  return words("MovedPermanently301", "ChallengeInterstitial403", "BadGateway502", "GatewayTimeout504",
               "TimeoutOccurred524");
}

// None when the answer is the site's own.
std::optional<CloudflareError> filter_cloudflare_errors(int status, std::string_view body);
