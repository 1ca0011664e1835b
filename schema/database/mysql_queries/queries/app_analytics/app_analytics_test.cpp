/*
 * Checks the analytics upserts against a test database: a second report overwrites the values of
 * the first, while measurement_count grows. Both tests send a report, change the same struct and
 * send it again, then read the rows back as joined strings.
 */
#include "schema/database/mysql_queries/queries/app_analytics/app_analytics.h"

#include <gtest/gtest.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

TEST(AppAnalytics, ReportReplacesTheOneBeforeIt) {
  TestDatabase db;
  UpsertAnalyticsAppSession session{.session_token = AppSessionToken("app_session_1"),
                                    .user = {.app_namespace = PaymentsNamespace::Zentile,
                                             .user_token = UserToken("user_ann"),
                                             .app_version = "1.0",
                                             .session_duration_seconds = 10,
                                             .ip_address = "10.0.0.1"},
                                    .counts = {.total_generation_count = 1, .other_page_prompt_count = 16}};
  must(session.upsert_with_connection(db));
  // With both times moved into the past, the second report's effect shows: first_active_at must
  // keep this date and last_active_at must leave it. Otherwise both reports could fall in the same
  // second.
  must(Transactor(db).execute(
      "UPDATE analytics_app_sessions SET first_active_at = '2026-01-01', last_active_at = '2026-01-01'"));
  session.user.app_version.reset();
  session.user.os_platform = "linux";
  session.counts.total_generation_count = 5;
  // 65535 is the largest uint16_t, so the column must hold the full range.
  session.counts.video_generation_count = 65535;
  must(session.upsert_with_connection(db));

  // CONCAT_WS leaves out NULL arguments, so IFNULL keeps a place for the cleared version.
  auto row = must(Transactor(db).fetch_one<std::string>(
      "SELECT CONCAT_WS(' ', app_namespace, user_token, IFNULL(app_version, '-'), os_platform, "
      "session_duration_seconds,"
      " ip_address, measurement_count, total_generation_count, image_generation_count, video_generation_count,"
      " other_page_prompt_count, first_active_at, last_active_at > '2026-01-01') FROM analytics_app_sessions"));
  // The 2 after the address counts the reports, and the 0 is image_generation_count, which was
  // never set.
  EXPECT_EQ(row, "zentile user_ann - linux 10 10.0.0.1 2 5 0 65535 16 2026-01-01 00:00:00 1");
}

TEST(AppAnalytics, UserHasOneRowPerProductLine) {
  TestDatabase db;
  UpsertAnalyticsAppActiveUser user{.app_namespace = PaymentsNamespace::Zentile,
                                    .user_token = UserToken("user_ann"),
                                    .app_version = "1.0",
                                    .ip_address = "10.0.0.1"};
  must(user.upsert_with_connection(db));
  user.app_version.reset();
  user.ip_address = "10.0.0.2";
  must(user.upsert_with_connection(db));
  // Another product line for the same user starts its own row, with a count of 1.
  user.app_namespace = PaymentsNamespace::Murmela;
  must(user.upsert_with_connection(db));
  auto rows = must(Transactor(db).fetch_all<std::string>(
      "SELECT CONCAT_WS(' ', app_namespace, IFNULL(app_version, '-'), ip_address, measurement_count)"
      " FROM analytics_app_active_users ORDER BY app_namespace DESC"));
  EXPECT_EQ(rows, (std::vector<std::string>{"zentile - 10.0.0.2 2", "murmela - 10.0.0.2 1"}));
}

}  // namespace
}  // namespace mysql_queries
