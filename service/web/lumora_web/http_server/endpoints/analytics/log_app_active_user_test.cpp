/*
 * Sends activity reports for one user and reads the resulting database rows back as text. The
 * tests cover the choice of the app version, the counts that only JSON may carry, and what is
 * stored when a report is refused. They rely on repeated reports updating one row, since the
 * helper that reads a table has no WHERE clause.
 */
#include <gtest/gtest.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

class ActiveUserReports : public testing::Test {
 protected:
  // Returns these columns of the table's only row.
  std::string stored(std::string_view columns, std::string_view table = "analytics_app_active_users") {
    // CONCAT_WS joins the columns with spaces and leaves out NULL ones, so a NULL column shortens
    // the text instead of making it NULL.
    return must(
        Transactor(server.db).fetch_one<std::string>(fmt::format("SELECT CONCAT_WS(' ', {}) FROM {}", columns, table)));
  }
  http::Response report(std::string json) {
    return server.ask("POST", "/v1/analytics/active_user_v2", browser, std::move(json));
  }

  TestServer server;
  UserToken ann = make_user(server.db);
  // Must be declared after server and ann, because members are initialized in the order of
  // declaration.
  http::Headers browser = server.signed_in(ann);
};

TEST_F(ActiveUserReports, FallBackToTheUserAgentForTheVersion) {
  browser.add("User-Agent", "agent");
  std::pair<std::string, std::string> cases[] = {
      {R"({"maybe_app_name":" Studio ","maybe_app_version":"1.2.3 "})", "Studio/1.2.3"},
      {R"({"maybe_app_name":"Studio","maybe_app_version":"  "})", "agent"},
      {R"({"maybe_app_version":"1.2.3"})", "1.2.3"},
      {R"({"maybe_app_name":" "})", "agent"},
      {"{}", "agent"},
  };
  for (const auto& [json, version] : cases) {
    EXPECT_EQ(report(json).body, R"({"success":true,"wait_for_retry_millis":60000})");
    EXPECT_EQ(stored("app_version"), version) << json;
  }
  // The five cases above went to the same row, which counted each of them.
  EXPECT_EQ(stored("user_token, app_namespace, measurement_count"), ann.text + " zentile 5");
}

TEST_F(ActiveUserReports, MayOnlyContainCountsInJson) {
  auto counts = "total_generation_count, other_page_prompt_count, session_duration_seconds, measurement_count";
  EXPECT_EQ(report(R"({"maybe_app_session_token":"app_session_1","total_generation_count":7,)"
                   R"("other_page_prompt_count":null,"maybe_session_duration_seconds":60})")
                .status,
            200);
  // The count that was sent as null is stored as 0.
  EXPECT_EQ(stored(counts, "analytics_app_sessions"), "7 0 60 1");
  auto query =
      "/v1/analytics/active_user?maybe_app_session_token=app_session_1&total_generation_count=8"
      "&maybe_session_duration_seconds=61";
  EXPECT_EQ(server.ask("POST", query, browser).status, 200);
  // The second report replaces the values of the first: the duration goes from 60 to 61, and the
  // count from 7 to 0 because the 8 in the query is discarded. Only measurement_count adds up.
  EXPECT_EQ(stored(counts, "analytics_app_sessions"), "0 0 61 2");
}

TEST_F(ActiveUserReports, NeedASessionAndAValidAppSessionToken) {
  browser = {};
  EXPECT_EQ(report("{}").status, 401);
  browser = {{"Cookie", "session=forged"}};
  EXPECT_EQ(report("{}").status, 401);
  EXPECT_EQ(stored("COUNT(*)"), "0");

  browser = server.signed_in(ann);
  auto refused = report(R"({"maybe_app_session_token":"session_1"})");
  EXPECT_EQ(refused.status, 400);
  EXPECT_TRUE(refused.body.contains("Invalid app session token format"));
  // The refused report has still left the user's row, as that is written before the session token
  // is checked.
  EXPECT_EQ(stored("COUNT(*)"), "1");
  EXPECT_EQ(stored("COUNT(*)", "analytics_app_sessions"), "0");
}

}  // namespace
