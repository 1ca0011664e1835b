/*
 * Signs sessions with a fixed secret, puts the signed text into requests as a cookie or a header,
 * and checks what comes back out. The tests start from a good text and then compete with it, alter
 * it or leave parts out, so that each refusal has one known cause. The signer and the manager are
 * shared but constant, so the tests can run in any order. The last two tests check the signer's
 * secret and the matching of hosts without a manager.
 */
#include "lib/session_cookies/http_user_session_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "lib/encoding/base64.h"

using testing::StartsWith;
using PayloadError = HttpUserSessionPayloadError;

// Only an empty secret makes from_secret fail, so this can be dereferenced unchecked. It must
// stand above the manager, which is built from it.
static const JwtSigner signer = *JwtSigner::from_secret("a secret of the tests");
static const HttpUserSessionManager sessions(signer, {.domain = "example.com", .site_domains = {"site.example"}});

static http::Request request_with(http::Headers headers) {
  http::Request request;
  request.headers = std::move(headers);
  return request;
}

TEST(HttpUserSessionManager, ReadsTheCookieItMade) {
  auto cookie = sessions.create_cookie("session_1", "user_1", {});
  ASSERT_TRUE(cookie);
  // Encoding the same tokens again has to give the same text, so nothing that differs from call to
  // call, such as a time, may go into the claims.
  EXPECT_EQ(cookie->value, sessions.encode_session_payload("session_1", "user_1"));
  // Max-Age is 20 years of 365 days: 20 * 365 * 86400 = 630720000 seconds. The comparison stops at
  // "Expires=", because the date after it depends on the clock.
  EXPECT_THAT(cookie->to_set_cookie(), StartsWith("session=" + cookie->value +
                                                  "; HttpOnly; SameSite=Lax; Secure; Path=/; "
                                                  "Domain=example.com; Max-Age=630720000; Expires="));

  // The header holds an unsigned text, which would cause an error if it were read although there
  // is a cookie.
  auto request = request_with({{"Cookie", "visitor=x; session=" + cookie->value}, {"session", "not looked at"}});
  auto payload = sessions.decode_session_payload_from_request(request);
  ASSERT_TRUE(payload && *payload);
  EXPECT_EQ((*payload)->session_token, "session_1");
  EXPECT_EQ((*payload)->user_token, "user_1");
  EXPECT_EQ(sessions.check_and_return_session_token_decodes(request), cookie->value);

  // The name is capitalized here, so the lookup of the header has to ignore case.
  auto by_header = sessions.decode_session_payload_from_request(request_with({{"Session", cookie->value}}));
  ASSERT_TRUE(by_header && *by_header);
  EXPECT_EQ((*by_header)->session_token, "session_1");

  // A request without a session is a success that holds nullopt, not an error. Hence the two
  // checks.
  auto anonymous = sessions.decode_session_payload_from_request(request_with({{"Cookie", "visitor=x"}}));
  EXPECT_TRUE(anonymous && !*anonymous);
}

TEST(HttpUserSessionManager, PrefersTheNewestCookieThatItSigned) {
  auto own = [](std::string_view token) { return *sessions.encode_session_payload(token, "user_1"); };
  const HttpUserSessionManager other_site(*JwtSigner::from_secret("another secret"), {});
  auto of_other_site = *other_site.encode_session_payload("session_3", "user_3");
  // Begins without "session=", because the format string below writes that before the first value.
  // The result counts as `count` cookies.
  auto made_up = [](int count) {
    std::string cookies = "a.b.c";
    for (int i = 1; i < count; ++i) cookies += "; session=a.b.c";
    return cookies;
  };
  // With 10 made-up cookies, the signed one is among the last 20 and is found. With 5000, it is
  // the first of 5001 and is dropped before anything is verified. If two are signed, the later one
  // wins, and a cookie with another secret's signature counts as unsigned.
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {own("session_1"), made_up(10), "session_1"},
      {own("session_1"), made_up(5000), "none"},  // each would have to be verified
      {own("session_1"), own("session_2"), "session_2"},
      {own("session_1"), of_other_site, "session_1"},
      {of_other_site, own("session_1"), "session_1"},
      {of_other_site, "", "none"},
  };
  for (const auto& [older, newer, expected] : cases) {
    auto request = request_with({{"Cookie", fmt::format("session={}; visitor=x; session={}", older, newer)}});
    auto payload = sessions.decode_session_payload_from_request(request);
    EXPECT_EQ(payload ? (*payload)->session_token : "none", expected);
    auto text = sessions.check_and_return_session_token_decodes(request);
    // Both methods have to choose the same cookie and fail in the same cases. Signing the expected
    // token again gives the exact text to compare with.
    EXPECT_EQ(text ? **text : "none", payload ? own(expected) : "none");
  }
}

// A browser replaces a cookie only if name, domain and path are equal, so both methods have to
// derive the same domain from a request. Without a Host header that is the default domain, and for
// "api.site.example" it is ".site.example".
TEST(HttpUserSessionManager, RemovesTheCookieWithTheSameDomainAndPath) {
  EXPECT_THAT(sessions.delete_cookie({}).to_set_cookie(),
              StartsWith("session=; HttpOnly; SameSite=Lax; Secure; Path=/; Domain=example.com; Max-Age=0; Expires="));
  auto from_site = request_with({{"Host", "api.site.example"}});
  EXPECT_EQ(sessions.create_cookie("session_1", "user_1", from_site)->domain, ".site.example");
  EXPECT_EQ(sessions.delete_cookie(from_site).domain, ".site.example");
}

TEST(HttpUserSessionManager, RejectsTextsNotSignedWithItsSecret) {
  auto good = *sessions.encode_session_payload("session_1", "user_1");
  // The claims and the signature keep their leading dots, so header + claims + signature is the
  // good text again, and the forged texts below need few dots of their own.
  auto first_dot = good.find('.'), last_dot = good.rfind('.');
  auto header = good.substr(0, first_dot), claims = good.substr(first_dot, last_dot - first_dot),
       signature = good.substr(last_dot);
  auto other_claims = "." + base64url_encode(R"({"session_token":"session_2"})");
  auto unsigned_header = base64url_encode(R"({"alg":"none"})");
  auto last_letter_changed = good;
  // The signature is compared as text, so a changed last letter has to fail even if a decoder
  // would read the same bytes from it. The condition makes sure that the letter really changes.
  last_letter_changed.back() = good.back() == 'A' ? 'B' : 'A';

  // The empty text counts as an invalid cookie, not as a missing one, so it has to give an error
  // instead of nullopt.
  const std::string forged[] = {"",
                                ".",
                                "..",
                                "session_1",
                                header + claims,
                                header + claims + ".",
                                header + other_claims + signature,
                                unsigned_header + other_claims + ".",
                                unsigned_header + claims + signature,
                                good.substr(0, good.size() - 1),
                                good + "A",
                                good + "=",
                                "." + good,
                                last_letter_changed,
                                *HttpUserSessionManager(*JwtSigner::from_secret("another secret"), {})
                                     .encode_session_payload("session_1", "user_1")};
  for (const auto& text : forged) {
    auto payload = sessions.decode_session_payload_from_request(request_with({{"Cookie", "session=" + text}}));
    ASSERT_FALSE(payload) << text;
    EXPECT_EQ(payload.error().debug(), "JwtSigner(JwtVerifyError)") << text;
  }
}

TEST(HttpUserSessionManager, RejectsSignedTextsWithoutASession) {
  // These are signed with the right secret, so they pass the signature check and fail only when
  // the session is read. A missing field, a number instead of a string, an array and a text that
  // isn't JSON all give the same kind of error.
  for (std::string_view claims :
       {R"({"avt_token":"avt_1","cookie_version":"1"})", R"({"session_token":5})", "[]", "x"}) {
    auto payload =
        sessions.decode_session_payload_from_request(request_with({{"Cookie", "session=" + *signer.sign(claims)}}));
    ASSERT_FALSE(payload) << claims;
    EXPECT_EQ(payload.error().kind, PayloadError::MissingField) << claims;
  }
  // The header's bytes are not all ASCII. That is reported as an unreadable header, before any
  // signature is checked.
  auto unreadable = sessions.decode_session_payload_from_request(request_with({{"session", "caf\xc3\xa9"}}));
  ASSERT_FALSE(unreadable);
  EXPECT_EQ(unreadable.error().kind, PayloadError::HttpSessionHeaderError);
}

TEST(JwtSigner, NeedsASecret) {
  // HMAC also works with an empty key, so nothing later would fail. The refusal has to come when
  // the signer is made.
  auto without_secret = JwtSigner::from_secret("");
  ASSERT_FALSE(without_secret);
  EXPECT_EQ(without_secret.error().kind, JwtSignerError::JwtInvalidKeyLength);
}

TEST(CookieSettings, RecognizesASiteByItsHostAndItsApiHost) {
  CookieSettings settings{.domain = "example.com", .site_domains = {"one.example", "two.example"}};
  EXPECT_EQ(settings.site_domain_of("two.example"), ".two.example");
  EXPECT_EQ(settings.site_domain_of("api.two.example"), ".two.example");
  // The host is compared exactly: another subdomain, a port or a capital letter prevents a match.
  // The default domain is not a site either.
  for (auto host : {"www.two.example", "two.example:443", "Two.example", "example.com", ""})
    EXPECT_EQ(settings.site_domain_of(host), std::nullopt) << host;
}
