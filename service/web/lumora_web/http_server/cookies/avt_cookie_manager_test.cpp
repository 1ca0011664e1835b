/*
 * Checks that a cookie made by the manager is recognized when it comes back in a request, and that
 * each kind of bad cookie gives its own error. Both tests share one manager; cookies with odd
 * contents are signed directly with its signer.
 */
#include "service/web/lumora_web/http_server/cookies/avt_cookie_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// Must be defined before the manager, which is constructed from it.
static const JwtSigner signer = *JwtSigner::from_secret("a secret of the tests");
static const AvtCookieManager visitors(signer,
                                       {.domain = "example.com", .secure = false, .site_domains = {"site.example"}});

static http::Request request_with(http::Headers headers) {
  http::Request request;
  request.headers = std::move(headers);
  return request;
}

TEST(AvtCookieManager, RecognizesItsVisitors) {
  auto cookie = visitors.make_new_cookie(request_with({{"Host", "api.site.example"}}));
  ASSERT_TRUE(cookie);
  EXPECT_THAT(cookie->to_set_cookie(), testing::HasSubstr("; HttpOnly; SameSite=Lax; Path=/; Domain=.site.example; "));
  // Without a Host header, the cookie gets the configured domain instead of one of the site
  // domains.
  EXPECT_EQ(visitors.make_new_cookie(request_with({}))->domain, "example.com");

  auto visitor = visitors.get_avt_token_from_request(request_with({{"Cookie", "visitor=" + cookie->value}}));
  ASSERT_TRUE(visitor);
  // The 32 characters include the prefix, which leaves 28 after it.
  EXPECT_TRUE(visitor->text.starts_with("avt_") && visitor->text.size() == 32) << visitor->text;
  AnonymousVisitorTrackingToken known("avt_1");
  auto again = visitors.make_new_cookie_with_apriori_token(known, request_with({}));
  EXPECT_EQ(visitors.get_avt_token_from_request(request_with({{"Cookie", "visitor=" + again->value}})), known);
  // An older cookie for another domain, the current one, and a newer one of another web site.
  auto several = fmt::format("visitor={}; visitor={}; visitor=x", cookie->value, again->value);
  // The last value isn't signed and is passed over; of the two valid ones, the later wins.
  EXPECT_EQ(visitors.get_avt_token_from_request(request_with({{"Cookie", several}})), known);
}

TEST(AvtCookieManager, ForgedCookiesGet400AndBrokenOnes500) {
  // Joins the debug text, the status and the message with blanks, so the 500 answers end in a
  // blank: their message is empty.
  auto answer = [](std::string value) {
    auto payload = visitors.decode_cookie_payload_from_request(request_with({{"Cookie", "visitor=" + value}}));
    if (payload) return std::string("read");
    CommonWebError error = payload.error();
    return payload.error().debug() + " " + std::to_string(error.status_code()) + " " + error.message();
  };
  auto good = visitors.make_new_cookie(request_with({}))->value;
  EXPECT_EQ(answer(good), "read");
  EXPECT_EQ(answer(good + "x"), "JwtSigner(JwtVerifyError) 400 invalid AVT cookie");
  // These two have a valid signature, so they get past the verification and fail on their claims.
  EXPECT_EQ(answer(*signer.sign(R"({"session_token":"session_1"})")), "MissingField 500 ");
  EXPECT_EQ(answer(*signer.sign(R"({"avt_token":5})")), "PayloadDecodeError 500 ");
  EXPECT_EQ(visitors.get_avt_token_from_request(request_with({{"Cookie", "visitor=" + good + "x"}})), std::nullopt);
  EXPECT_EQ(*visitors.decode_cookie_payload_from_request(request_with({{"Cookie", "session=1"}})), std::nullopt);
}
