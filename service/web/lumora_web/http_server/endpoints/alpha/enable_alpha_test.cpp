/*
 * Checks the alpha endpoints through a test server, comparing whole pages and the Set-Cookie
 * header. It goes through setting, clearing and asking for the status, then the redirecting
 * shortcut, and ends with requests that must be refused.
 */
#include <gmock/gmock.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

const std::string links =
    R"( <a href="/alpha?enable=true">I want Sonbrix 2.0</a> | <a href="/alpha?enable=false">I don't want Sonbrix 2.0</a>)"
    R"( | <a href="/alpha">status</a>)";

TEST(EnableAlpha, SetsAndClearsTheCookie) {
  TestServer server;
  server.state->env_config = {
      .cookie_domain = "example.com", .cookie_secure = true, .website_homepage_redirect = "https://example.com/"};
  // "none" stands for a missing header, so that the status requests can be checked with the same
  // helper.
  auto cookie_of = [](const http::Response& response) { return response.headers.get("Set-Cookie").value_or("none"); };
  // The Max-Age is 20 years of 365 days in seconds: 20 * 365 * 86400 = 630720000. Expires depends
  // on the clock, so only the start is compared. Without a Path, browsers derive it from the
  // request path, which is "/" for both /alpha and /enable.
  auto is_set = AllOf(StartsWith("enable-alpha=true; Secure; Domain=example.com; Max-Age=630720000; Expires="),
                      Not(HasSubstr("Path")));

  auto set = server.ask("GET", "/alpha?enable=true");
  EXPECT_EQ(set.body, "<h1>Sonbrix 2.0</h1><h2>setting `enable-alpha` cookie</h2>" + links);
  EXPECT_THAT(cookie_of(set), is_set);
  auto cleared = server.ask("GET", "/alpha?enable=false");
  EXPECT_EQ(cleared.body, "<h1>Sonbrix 2.0</h1><h2>unsetting `enable-alpha` cookie</h2>" + links);
  EXPECT_THAT(cookie_of(cleared), StartsWith("enable-alpha=; Secure; Domain=example.com; Max-Age=0; Expires="));

  // The unknown parameter foo is ignored, and a cookie with the value "false" still counts as set.
  for (auto [cookies, state] : {std::pair("a=b", "false"), {"a=b; enable-alpha=false", "true"}}) {
    auto told = server.ask("GET", "/alpha?foo=bar", {{"Cookie", cookies}});
    EXPECT_EQ(told.body,
              fmt::format("<h1>Sonbrix 2.0</h1><p>Current `enable-alpha` cookie state = {}</p>{}", state, links));
    EXPECT_EQ(cookie_of(told), "none");
  }

  auto sent_on = server.ask("GET", "/enable");
  EXPECT_EQ(sent_on.status, 302);
  EXPECT_EQ(sent_on.headers.get("Location"), "https://example.com/");
  EXPECT_THAT(cookie_of(sent_on), is_set);
  EXPECT_EQ(server.ask("GET", "/alpha?enable=maybe").status, 400);
  EXPECT_EQ(server.ask("HEAD", "/alpha").status, 404);
}

}  // namespace
