/*
 * Runs a table of statuses and bodies through filter_cloudflare_errors. Several cases differ only
 * in whether the body names Cloudflare, as with the two for 502, which shows that the status alone
 * doesn't decide.
 */
#include "lib/cloudflare_errors/cloudflare_error.h"

#include <gtest/gtest.h>

TEST(CloudflareErrors, AreDistinguishedFromResponsesOfTheSite) {
  using enum CloudflareError;
  // The first body has both the name and a challenge text, yet the status 200 outweighs them.
  const std::tuple<int, std::string_view, std::optional<CloudflareError>> cases[] = {
      {200, "cloudflare Just a moment...", std::nullopt},
      {403, "<title>Just a moment...</title>", ChallengeInterstitial403},
      {403, "cloudflare: forbidden", std::nullopt},
      {502, "bad gateway", std::nullopt},
      {301, "<center>cloudflare</center>", MovedPermanently301},
      {502, "Cloudflare", BadGateway502},
      {504, "cloudflare", GatewayTimeout504},
      {524, "cloudflare", TimeoutOccurred524},
      {500, "cloudflare Error code 504", GatewayTimeout504},
      {500, "Error code 504", std::nullopt},
  };
  for (auto [status, body, expected] : cases)
    EXPECT_EQ(filter_cloudflare_errors(status, body), expected) << status << body;
}
