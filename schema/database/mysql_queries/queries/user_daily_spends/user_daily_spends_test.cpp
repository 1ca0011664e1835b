/*
 * Checks the order, filters, columns and paging of the list of daily spends. The rows are inserted
 * directly, so the roll-up isn't involved.
 */
#include "schema/database/mysql_queries/queries/user_daily_spends/user_daily_spends.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

TEST(UserDailySpends, AreListedNewestDayFirst) {
  TestDatabase db;
  // The amounts all differ, so a swapped column would be noticed. The net value is negative, 3 -
  // 10 = -7, to check that it's read as signed.
  auto spend = [&](const char* user, const char* payments_namespace, const char* date) {
    db.insert("user_daily_spends", {{"user_token", user},
                                    {"payments_namespace", payments_namespace},
                                    {"spend_date", date},
                                    {"subscription_spend_usd_cents", 1},
                                    {"credits_spend_usd_cents", 2},
                                    {"gross_spend_usd_cents", 3},
                                    {"refund_usd_cents", 10},
                                    {"net_spend_usd_cents", -7},
                                    {"payment_count", 5},
                                    {"credits_granted", 6}});
  };
  // Ann's days are inserted out of order, so neither the order of insertion nor its reverse would
  // pass.
  spend("user_ann", "zentile", "2026-01-02");
  spend("user_ann", "zentile", "2026-01-10");
  spend("user_ann", "zentile", "2026-01-09");
  // This row and the next are newer than the expected ones. If the filter on namespace or user
  // failed, they would come first.
  spend("user_ann", "murmela", "2026-01-11");
  spend("user_ben", "zentile", "2026-01-12");

  auto days = must(list_user_daily_spends(db, UserToken("user_ann"), PaymentsNamespace::Zentile, 10, 0));
  ASSERT_THAT(days, testing::SizeIs(3));
  using namespace std::chrono_literals;
  EXPECT_EQ(days[0].spend_date, 2026y / 1 / 10);
  EXPECT_EQ(days[1].spend_date, 2026y / 1 / 9);
  EXPECT_EQ(days[0].payments_namespace, PaymentsNamespace::Zentile);
  EXPECT_EQ(days[0].subscription_spend_usd_cents, 1);
  EXPECT_EQ(days[0].credits_spend_usd_cents, 2);
  EXPECT_EQ(days[0].gross_spend_usd_cents, 3);
  EXPECT_EQ(days[0].refund_usd_cents, 10);
  EXPECT_EQ(days[0].net_spend_usd_cents, -7);
  EXPECT_EQ(days[0].payment_count, 5);
  EXPECT_EQ(days[0].credits_granted, 6);

  // Skips 10 and 9 January, which leaves 2 January. The limit is larger than what remains, so the
  // page is short.
  auto last = must(list_user_daily_spends(db, UserToken("user_ann"), PaymentsNamespace::Zentile, 10, 2));
  ASSERT_THAT(last, testing::SizeIs(1));
  EXPECT_EQ(last[0].spend_date, 2026y / 1 / 2);
}

}  // namespace
}  // namespace mysql_queries
