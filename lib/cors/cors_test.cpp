/*
 * Sends requests through the middleware to a handler that responds with 201 and "made", so the
 * response shows whether the handler was reached. The policy in these tests lists a single origin.
 * The last test builds its policies from the environment instead and asks them directly.
 */
#include "lib/cors/cors.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "tests/testing/support.h"

static http::Response ask(std::string method, http::Headers headers) {
  // Static, so the handler is built on the first call and shared by all later ones.
  static const auto handler = http::wrap({cors({.allowed_origins = {"https://example.com"}})},
                                         [](http::Request&) { return http::Response{.status = 201, .body = "made"}; });
  http::Request request;
  request.method = std::move(method);
  request.headers = std::move(headers);
  return handler(request);
}

TEST(Cors, AllowsListedOriginsWithCredentials) {
  auto response = ask("POST", {{"Origin", "https://example.com"}});
  EXPECT_EQ(response.body, "made");
  EXPECT_EQ(response.headers.get("Access-Control-Allow-Origin"), "https://example.com");
  EXPECT_EQ(response.headers.get("Access-Control-Allow-Credentials"), "true");
  EXPECT_EQ(response.headers.get("Vary"), "Origin");
}

TEST(Cors, RespondsToPreflightsItself) {
  http::Headers asked{{"Origin", "https://example.com"},
                      {"Access-Control-Request-Method", "DELETE"},
                      {"Access-Control-Request-Headers", "content-type, session"}};
  auto response = ask("OPTIONS", asked);
  // The status of a fresh http::Response. The handler would have set 201.
  EXPECT_EQ(response.status, 200);
  EXPECT_EQ(response.body, "");
  EXPECT_EQ(response.headers.get("Access-Control-Allow-Headers"), "content-type, session");
  EXPECT_EQ(response.headers.get("Access-Control-Allow-Origin"), "https://example.com");
  EXPECT_EQ(response.headers.get("Access-Control-Allow-Credentials"), "true");
  for (auto method : {"GET", "POST", "PUT", "PATCH", "DELETE", "HEAD"})
    EXPECT_TRUE(response.headers.get("Access-Control-Allow-Methods")->contains(method)) << method;
  // Without Access-Control-Request-Method this is an ordinary OPTIONS request.
  EXPECT_EQ(ask("OPTIONS", {{"Origin", "https://example.com"}}).body, "made") << "not a preflight";
}

TEST(Cors, AllowsNoOtherOrigins) {
  // Near misses of the listed origin: another host, another scheme and a longer host that begins
  // the same. Browsers send "null" for pages without a proper origin, such as sandboxed frames.
  for (auto origin : {"https://evil.example", "http://example.com", "https://example.com.evil.example", "null", ""}) {
    // The same headers make OPTIONS a preflight and leave GET an ordinary request, so both paths
    // are covered.
    for (auto method : {"GET", "OPTIONS"}) {
      auto response = ask(method, {{"Origin", origin}, {"Access-Control-Request-Method", "GET"}});
      EXPECT_FALSE(response.headers.get("Access-Control-Allow-Origin")) << origin;
      EXPECT_EQ(response.headers.get("Vary"), "Origin");
    }
  }
}

TEST(Cors, LocalhostIsAllowedInDevelopmentOnly) {
  SetEnvironment origins("CORS_ALLOWED_ORIGINS", " https://one.example,https://two.example ");
  auto development = build_cors_config(ServerEnvironment::Development);
  auto production = build_cors_config(ServerEnvironment::Production);
  EXPECT_TRUE(development.allows("https://two.example") && production.allows("https://two.example"));
  EXPECT_TRUE(development.allows("http://localhost:4200") && !production.allows("http://localhost:4200"));
  // Begins like localhost but is another host, so a mere comparison of the start would let it in.
  EXPECT_FALSE(development.allows("http://localhost.evil.example"));
}
