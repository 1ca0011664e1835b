#pragma once
#include <optional>
#include <string_view>

#include "lib/reflect/words.h"

// An error response that came from Cloudflare, the proxy in front of a partner's site, and not from the site itself.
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

// Returns nullopt if the response came from the site itself.
std::optional<CloudflareError> filter_cloudflare_errors(int status, std::string_view body);
