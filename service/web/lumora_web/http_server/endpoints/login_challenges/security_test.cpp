#include "service/web/lumora_web/http_server/endpoints/login_challenges/security.h"

#include <gtest/gtest.h>

#include "lib/text/hex.h"
#include "service/web/lumora_web/testing/test_server.h"

namespace {

using namespace std::chrono_literals;

int status_of(const auto& result) { return result ? 200 : result.error().status_code(); }

http::Request request_with(http::Headers headers, std::string peer = "") {
  http::Request request;
  request.headers = std::move(headers);
  request.peer_address = std::move(peer);
  return request;
}

TEST(LoginChallengeLimiter, CountsForAMinuteFromTheFirstCall) {
  LoginChallengeLimiter limiter;
  auto start = LoginChallengeLimiter::Clock::now();
  auto admitted = [&](std::string_view client, bool strict, std::chrono::milliseconds at) {
    int calls = 0;
    while (limiter.admits(client, strict, start + at)) ++calls;
    return calls;
  };
  EXPECT_TRUE(limiter.admits("10.0.0.1", true, start));
  EXPECT_EQ(admitted("10.0.0.1", true, 30s), 9);
  EXPECT_EQ(admitted("10.0.0.1", false, 30s), 120);
  EXPECT_EQ(admitted("10.0.0.2", true, 30s), 10);
  EXPECT_EQ(admitted("10.0.0.1", true, 59'999ms), 0);
  EXPECT_EQ(admitted("10.0.0.1", true, 60s), 10);
  EXPECT_EQ(admitted("10.0.0.1", false, 60s), 0);
}

TEST(LoginChallengeLimiter, ForgetsTheOldestClientsWhenThereAreTooMany) {
  LoginChallengeLimiter limiter;
  auto start = LoginChallengeLimiter::Clock::now();
  for (int call = 0; call < 10 * 10'000; ++call) ASSERT_TRUE(limiter.admits(fmt::format("{}", call / 10), true, start));
  EXPECT_FALSE(limiter.admits("0", true, start));
  EXPECT_TRUE(limiter.admits("new", true, start));
  EXPECT_FALSE(limiter.admits("1", true, start));
  EXPECT_TRUE(limiter.admits("0", true, start));
}

TEST(LoginChallengeSecurity, ClientsAreKnownByTheirCanonicalAddress) {
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"2001:DB8:0:0::7", "10.0.0.9:1", "2001:db8::7"},
      {"10.1.0.7, 10.0.0.1", "10.0.0.9:1", "10.1.0.7"},
      {"client.example", "[2001:db8::9]:1", "2001:db8::9"},
      {"client.example", "[::ffff:10.0.0.9]:1", "10.0.0.9"},
      {"client.example", "", "0.0.0.0"},
  };
  for (const auto& [forwarded, peer, expected] : cases)
    EXPECT_EQ(admit_client(request_with({{"X-Forwarded-For", forwarded}}, peer), false).value(), expected);
}

TEST(LoginChallengeSecurity, AnIpv6NetworkIsCountedAsOneClient) {
  auto status_of_call = [](int number) {
    return status_of(admit_client(request_with({{"X-Forwarded-For", fmt::format("2001:db8:5::{}", number)}}), true));
  };
  for (int call = 0; call < 10; ++call) EXPECT_EQ(status_of_call(call), 200);
  EXPECT_EQ(status_of_call(10), 429);
}

TEST(LoginChallengeSecurity, OnlyWellFormedSecretsAreLookedUp) {
  auto secret = new_secret();
  EXPECT_EQ(secret.size(), 43);
  EXPECT_NE(new_secret(), secret);
  EXPECT_EQ(to_hex(secret_hash(std::string(43, 'A')).value()),
            "0f007385b6f9d4b7eeb2748605afe1a984a0a3bfa3f014d09e2a784ce9e5cd1a");
  std::string spare_bits = std::string(42, 'A') + 'B', plus = std::string(42, 'A') + '+';
  for (const auto& text : {std::string(), secret + "A", secret + "=", secret.substr(1), spare_bits, plus})
    EXPECT_EQ(status_of(secret_hash(text)), 401) << text;
}

TEST(LoginChallengeSecurity, DecisionsComeFromTheFrontEnd) {
  SetEnvironment domain("FRONT_END_DOMAIN", "lumora.example");
  const http::Headers production{{"Host", "api.lumora.example"}}, local{{"Host", "localhost:12345"}},
      proxied{{"Host", "127.0.0.1:1"}, {"X-Forwarded-Host", "api.lumora.example, b"}},
      proxied_by_standard{{"Host", "127.0.0.1:1"}, {"Forwarded", "for=10.0.0.1; Host=\"api.lumora.example\""}};
  const std::tuple<http::Headers, const char*, int> cases[] = {
      {production, "https://lumora.example", 200},
      {production, "https://app.lumora.example", 200},
      {local, "https://www.lumora.example", 200},
      {production, "https://app.lumora.example/", 403},
      {production, "https://App.lumora.example", 403},
      {production, "http://lumora.example", 403},
      {production, "https://evil.example", 403},
      {production, "http://localhost:4200", 403},
      {production, "", 403},
      {local, "http://localhost:4200", 200},
      {{{"Host", "127.0.0.1:1"}}, "http://127.0.0.1:4201", 200},
      {local, "http://localhost:4202", 403},
      {{{"Host", "localhost"}}, "http://localhost:4200", 403},
      {proxied, "http://localhost:4200", 403},
      {proxied_by_standard, "http://localhost:4200", 403},
  };
  for (auto [headers, origin, status] : cases) {
    if (*origin) headers.add("Origin", origin);
    EXPECT_EQ(status_of(require_approval_origin(request_with(headers))), status) << origin;
  }
  EXPECT_EQ(verification_page(request_with(local)).value(), "http://localhost:4201/login/desktop");
  for (const auto& headers : {production, proxied, proxied_by_standard})
    EXPECT_EQ(verification_page(request_with(headers)).value(), "https://app.lumora.example/login/desktop");
}

}  // namespace
