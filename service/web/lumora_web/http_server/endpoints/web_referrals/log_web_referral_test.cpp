/*
 * Posts referrals to a test server and compares the rows that result, in the order of their
 * insertion. The tests cover which URL is chosen, how it is split and cut, how malformed links are
 * treated, and how a cookie ties two visits together.
 */
#include <gmock/gmock.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

using testing::ElementsAre, testing::IsEmpty, testing::StartsWith;

class WebReferralsTest : public testing::Test {
 protected:
  // Expects the success body for every request, also for those that store nothing, so only the
  // rows show the difference.
  http::Response record(std::string body, http::Headers headers = {}) {
    auto response = server.ask("POST", "/v1/web_referrals/record", std::move(headers), std::move(body));
    EXPECT_EQ(response.body, R"({"success":true})");
    return response;
  }
  std::vector<std::string> rows(std::string_view columns) {
    return must(Transactor(server.db).fetch_all<std::string>(
        fmt::format("SELECT CONCAT_WS('|', {}) FROM web_referrals ORDER BY id", columns)));
  }
  TestServer server;
};

TEST_F(WebReferralsTest, StoreThePartsOfTheUrl) {
  // The part before the query has 18 + 300 = 318 characters, so the stored URL is cut at 255,
  // before utm_medium begins. The parameter is still found and is cut from 200 to 150.
  std::string long_url = "https://a.example/" + std::string(300, 'x') + "?utm_medium=" + std::string(200, 'y');
  // This request and the next one leave no row, so five requests yield three rows below.
  record("{}");
  record(R"({"maybe_referral_url":" "})", {{"Referer", "caf\xc3\xa9"}});
  record(R"({"maybe_referral_url":" "})", {{"Referer", "/path?utm_source=a"}});
  record(fmt::format(R"({{"maybe_referral_url":" {} "}})", long_url), {{"Referer", "https://b.example"}});
  record(
      R"({"maybe_referral_url":"https://C.example:80/?UTM_MEDIUM=no&utm_source=a%20b+c&utm_source=d&utm_campaign="})");
  // IFNULL keeps a missing part visible as "-", because CONCAT_WS would skip it. An empty value
  // such as that of utm_campaign in the last row shows as nothing after the bar.
  constexpr auto fields =
      "url, IFNULL(domain, '-'), IFNULL(utm_source, '-'), IFNULL(utm_medium, '-'), "
      "IFNULL(utm_campaign, '-')";
  EXPECT_THAT(
      rows(fields),
      ElementsAre(
          "/path?utm_source=a|-|-|-|-",
          fmt::format("{}|a.example|-|{}|-", long_url.substr(0, 255), std::string(150, 'y')),
          "https://C.example:80/?UTM_MEDIUM=no&utm_source=a%20b+c&utm_source=d&utm_campaign=|c.example|a b c|-|"));
}

TEST_F(WebReferralsTest, MalformedLinksCountAsWell) {
  record(R"({"maybe_referral_url":"https://a.example/?utm_source=spring sale"})");
  // A lone byte E9 isn't valid UTF-8, so it is stored as the replacement character U+FFFD.
  record(R"({"maybe_referral_url":"https://a.example/?utm_source=caf%E9"})");
  // A file URL has no host, so the domain stays NULL while the parameter is still read.
  record(R"({"maybe_referral_url":"file:///page.html?utm_source=disk"})");
  EXPECT_THAT(rows("IFNULL(domain, '-'), utm_source"),
              ElementsAre("a.example|spring sale", "a.example|caf\uFFFD", "-|disk"));
}

TEST_F(WebReferralsTest, VisitorsAreRecognized) {
  constexpr auto body = R"({"maybe_referral_url":"https://a.example"})";
  auto first = record(body, {{"X-Forwarded-For", "10.0.0.1"}});
  std::string cookie(first.headers.get("Set-Cookie").value());
  EXPECT_THAT(cookie, StartsWith("visitor="));
  // Sends back only the part before the first semicolon, as a browser would, without the
  // attributes of the cookie.
  auto second = record(body, {{"Cookie", cookie.substr(0, cookie.find(';'))}});
  EXPECT_EQ(second.headers.get("Set-Cookie"), std::nullopt);
  auto visitors = rows("anonymous_visitor_token");
  ASSERT_EQ(visitors.size(), 2);
  EXPECT_THAT(visitors[0], StartsWith("avt_"));
  EXPECT_EQ(visitors[0], visitors[1]);
  EXPECT_EQ(rows("ip_address")[0], "10.0.0.1");
}

}  // namespace
