#include "lib/http/cookie.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::HasSubstr;
using testing::MatchesRegex;

TEST(Cookie, IsFoundByItsWholeName) {
  http::Headers headers{{"cookie", "my_session=no; session = a=b== ;empty=; broken"},
                        {"Cookie", "late=1; session=second"}};
  EXPECT_EQ(http::find_cookie(headers, "session"), "a=b==");
  EXPECT_THAT(http::find_cookies(headers, "session"), testing::ElementsAre("a=b==", "second"));
  EXPECT_EQ(http::find_cookie(headers, "empty"), "");
  EXPECT_EQ(http::find_cookie(headers, "late"), "1");
  EXPECT_EQ(http::find_cookie(headers, "broken"), std::nullopt);
  EXPECT_EQ(http::find_cookie(headers, "Session"), std::nullopt);
}

TEST(Cookie, IsWrittenWithTheAttributesItHas) {
  http::Cookie cookie{.name = "refresh", .value = "true", .domain = ".example.com"};
  EXPECT_EQ(cookie.to_set_cookie(), "refresh=true; Domain=.example.com");
  cookie.http_only = cookie.secure = true;
  cookie.same_site = "Lax";
  cookie.path = "/";
  cookie.max_age = std::chrono::seconds(60);
  cookie.expires = DateTime(std::chrono::seconds(1'797'440'400));
  EXPECT_EQ(cookie.to_set_cookie(),
            "refresh=true; HttpOnly; SameSite=Lax; Secure; Path=/; Domain=.example.com; Max-Age=60; "
            "Expires=Wed, 16 Dec 2026 17:00:00 GMT");
}

TEST(Cookie, LastsForTwentyYearsOrIsRemoved) {
  http::Cookie cookie{.name = "a", .value = "1", .path = "/"};
  cookie.make_permanent();
  EXPECT_THAT(cookie.to_set_cookie(), HasSubstr("a=1; Path=/; Max-Age=630720000; Expires="));
  cookie.make_removal();
  EXPECT_THAT(cookie.to_set_cookie(), HasSubstr("a=; Path=/; Max-Age=0; Expires="));
}
