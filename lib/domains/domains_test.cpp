/*
 * Checks how hosts become URLs, and how a request's Host header selects the front end to which the
 * user returns.
 */
#include <gtest/gtest.h>

#include "lib/domains/domain.h"
#include "lib/domains/third_party_url_redirector.h"

TEST(Domain, ContainsItsHostInAllForms) {
  auto domain = Domain::from_host("cdn.example.com");
  ASSERT_TRUE(domain);
  EXPECT_EQ(domain->https_origin_with_slash, "https://cdn.example.com/");
  EXPECT_EQ(domain->https_url.host, "cdn.example.com");
  EXPECT_FALSE(Domain::from_host(""));
}

TEST(ThirdPartyUrlRedirector, FindsTheFrontEndOfTheApiHost) {
  // The blanks around '=' and after the comma, and the comma at the end, are deliberate: none of
  // them may end up in a host or URL.
  auto redirector = ThirdPartyUrlRedirector::from_setting(
      "api.one.example = https://one.example, api.two.example=https://two.example,");
  ASSERT_TRUE(redirector);
  // Folds the URL or the error message into one string to compare. An empty host sends no Host
  // header at all.
  auto redirect = [&](ServerEnvironment environment, std::string host) {
    http::Request request;
    if (!host.empty()) request.headers = {{"Host", host}};
    auto url = redirector->frontend_redirect_url_for_path(environment, request, "/checkout_success");
    return url ? *url : url.error().message();
  };
  using enum ServerEnvironment;
  EXPECT_EQ(redirect(Production, "api.two.example"), "https://two.example/checkout_success");
  EXPECT_EQ(redirect(Production, "localhost:12345"), "invalid environment and hostname: Production, localhost:12345");
  EXPECT_EQ(redirect(Development, "localhost:12345"), "http://localhost:13345/checkout_success");
  EXPECT_EQ(redirect(Development, "localhost:x"), "invalid port: x");
  EXPECT_EQ(redirect(Development, "evil.example"), "invalid development hostname: evil.example");
  EXPECT_EQ(redirect(Development, ""), "request has no host");
  EXPECT_FALSE(ThirdPartyUrlRedirector::from_setting("api.one.example"));
}
