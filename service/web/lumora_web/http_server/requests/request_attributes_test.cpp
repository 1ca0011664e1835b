/*
 * Compares the results for tables of headers and for pairs of tokens with the expected ones.
 * Requests are built from nothing but the headers of each case, so that no other attribute can
 * influence the result. Both settings are static objects, which puts them in place before the
 * first test, whichever test that is.
 */
#include "service/web/lumora_web/http_server/requests/request_attributes.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "tests/testing/support.h"

// The settings are read only once, at the first request.
static const SetEnvironment main_domain("ZENTILE_MAIN_DOMAIN", "getzentile.example");
// The main domain, getzentile.example, contains this one as a part. The cases below therefore also
// check that the main domain is tried first.
static const SetEnvironment site_domain("ZENTILE_SITE_DOMAIN", "zentile.example");

static http::Request request_with(http::Headers headers) {
  http::Request request;
  request.headers = std::move(headers);
  return request;
}

TEST(RequestPlatformType, ComesFromTheUserAgent) {
  using enum PlatformType;
  // The blank before the first name is trimmed. Names count only at the start of the text, so
  // "Mozilla/5.0 curl" is Web. A value with bytes outside ASCII is treated like a missing header.
  const std::pair<std::string, std::optional<PlatformType>> cases[] = {
      {" lumora-client/1.2", DesktopApp},
      {"Lumora-Client/1.2", Web},
      {"CURL/8", Curl},
      {"Python-Requests/2", PythonRequests},
      {"PostmanRuntime/7", Postman},
      {"Mozilla/5.0 curl", Web},
      {"cur", Web},
      {"  ", std::nullopt},
      {"caf\xc3\xa9", std::nullopt},
  };
  for (const auto& [user_agent, platform] : cases)
    EXPECT_EQ(get_request_platform_type(request_with({{"User-Agent", user_agent}})), platform) << user_agent;
  EXPECT_EQ(get_request_platform_type(request_with({})), std::nullopt);
}

TEST(RequestDomainBranding, ComesFromTheOriginElseFromTheHost) {
  using enum DomainBranding;
  const std::tuple<std::string, std::string, std::optional<DomainBranding>, std::optional<UserSignupSource>> cases[] = {
      {"https://www.getzentile.example", "", ZentileMain, UserSignupSource::ZentileGetWeb},
      {"https://zentile.example", "api.murmela.example", ZentileSite, UserSignupSource::ZentileAiWeb},
      {"https://murmela.lumora.example", "", Murmela, UserSignupSource::Murmela},
      {"https://lumora.example", "", Lumora, UserSignupSource::Lumora},
      {"https://elsewhere.example", "api.murmela.example:80", Murmela, std::nullopt},
      {"https://", "api.lumora.example", Lumora, std::nullopt},
      {"", "elsewhere.example", std::nullopt, std::nullopt},
  };
  for (const auto& [origin, host, branding, source] : cases) {
    // Both headers are present in each case, so "" tests an empty header and not a missing one.
    auto request = request_with({{"Origin", origin}, {"Host", host}});
    EXPECT_EQ(get_request_domain_branding(request), branding) << origin << " " << host;
    EXPECT_EQ(get_request_signup_source_enum(request), source) << origin << " " << host;
  }
}

TEST(RequestSwitches, AreHeaders) {
  EXPECT_EQ(get_routing_tag_header(request_with({{"Routing-Tag", " gpu-7 "}})), "gpu-7");
  // A blank tag is still a tag, unlike the missing header in the next check.
  EXPECT_EQ(get_routing_tag_header(request_with({{"Routing-Tag", "  "}})), "");
  EXPECT_EQ(get_routing_tag_header(request_with({})), std::nullopt);
  EXPECT_TRUE(has_debug_header(request_with({{"Toggle-Trace-Pane", ""}})));
  // The byte isn't ASCII, so the header counts as absent.
  EXPECT_FALSE(has_debug_header(request_with({{"Toggle-Trace-Pane", "\xff"}})));
}

TEST(CheckCreatorTokens, ComparesUsersIfEitherSideHasOne) {
  using enum CreatorTokenCheck;
  std::optional<UserToken> ana("user_a"), bob("user_b"), no_user;
  std::optional<AnonymousVisitorTrackingToken> one("avt_1"), two("avt_2"), no_visitor;
  // The visitors differ here, which must not matter once the users are equal.
  EXPECT_EQ(check_creator_tokens(ana, ana, one, two), UserMatch);
  EXPECT_EQ(check_creator_tokens(ana, bob, one, one), UserMismatch);
  // Equal visitors must not make up for a creator without a user.
  EXPECT_EQ(check_creator_tokens(no_user, bob, one, one), UserMismatch);
  EXPECT_EQ(check_creator_tokens(no_user, no_user, one, one), VisitorMatch);
  EXPECT_EQ(check_creator_tokens(no_user, no_user, one, two), VisitorMismatch);
  // A visitor on one side only is a mismatch. NoTokens needs all four to be empty.
  EXPECT_EQ(check_creator_tokens(no_user, no_user, one, no_visitor), VisitorMismatch);
  EXPECT_EQ(check_creator_tokens(no_user, no_user, no_visitor, no_visitor), NoTokens);
}
