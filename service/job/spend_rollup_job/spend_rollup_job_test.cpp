/*
 * Runs the job as a program against a test database and compares the rows that it writes. A test
 * inserts events and subscriptions, lets run_a_cycle start and stop the job, and then reads the
 * two result tables as lines of text. The health test starts the job with settings of its own,
 * because it needs many cycles in a row. The last test needs no database and calls
 * resolve_start_date directly.
 */
#include <gmock/gmock.h>

#include "service/job/spend_rollup_job/job/backfills.h"
#include "tests/testing/alerts.h"
#include "tests/testing/health.h"
#include "tests/testing/rows.h"

namespace {

using namespace std::chrono;
using testing::ElementsAre;
using testing::HasSubstr;

class SpendRollup : public testing::Test {
 protected:
  TestDatabase db;
  Alerts alerts;
  // Midnight in UTC, 20 days ago. This is inside the 30 days that run_a_cycle sets, and longer ago
  // than the default threshold of 14 days for the score.
  const sys_days day = floor<days>(utc_now()) - days(20);

  // Entries in `columns` replace the defaults, which describe a subscription renewal in
  // production.
  void add_event(const char* user, DateTime time, int64_t cents, Columns columns = {}) {
    db.insert("user_spend_events", with_defaults(std::move(columns), {{"maybe_user_token", user},
                                                                      {"payments_namespace", "zentile"},
                                                                      {"event_type", "subscription_renewal"},
                                                                      {"is_production", true},
                                                                      {"amount_usd_cents", cents},
                                                                      {"payment_occurred_at", time}}));
  }
  void add_subscription(const char* user, const char* status, const char* interval, days remaining) {
    db.insert("user_subscriptions", {{"user_token", user},
                                     {"subscription_namespace", "zentile"},
                                     {"maybe_stripe_subscription_status", status},
                                     {"maybe_stripe_recurring_interval", interval},
                                     {"subscription_expires_at", utc_now() + remaining}});
  }
  // The page size of 2 spreads the users of a test over several pages. The huge decay keeps the
  // recency at practically 300 points, so that the expected scores don't depend on the exact age
  // of the events. The blanks around 30 check that the setting is trimmed.
  void run_a_cycle(std::vector<std::string_view> expected_alerts = {}) {
    RunningProgram job("spend_rollup_job", alerts.added_to({{"MYSQL_URL", db.url()},
                                                            {"BACKFILL_DAYS", " 30 "},
                                                            {"REENGAGEMENT_DECAY_DAYS", "1e9"},
                                                            {"SUMMARY_USER_PAGE_SIZE", "2"},
                                                            {"QUERY_DELAY_MILLIS", "0"},
                                                            {"ERROR_RECOVERY_SECONDS", "0"}}));
    // The default sleep of 24 hours follows this line, so no second cycle changes the rows before
    // the test reads them.
    EXPECT_TRUE(job.wait_for_log("Cycle complete. Sleeping 86400s before next cycle.")) << job.log();
    for (auto alert : expected_alerts) EXPECT_NE(alerts.wait_for(alert), "") << alert;
    EXPECT_EQ(job.stop(), 0);
    EXPECT_THAT(job.log(), HasSubstr("Received SIGTERM. Shutting down..."));
  }
  // Shows each date as its distance from `day`, so that the expected lines are the same on every
  // day of the run.
  std::vector<std::string> daily_rows() const {
    return must(Transactor(db).fetch_all<std::string>(R"(
        SELECT CONCAT_WS(' ', user_token, payments_namespace, DATEDIFF(spend_date, ?), subscription_spend_usd_cents,
          credits_spend_usd_cents, gross_spend_usd_cents, refund_usd_cents, net_spend_usd_cents, payment_count,
          credits_granted)
        FROM user_daily_spends ORDER BY 1)",
                                                      Date(day)));
  }
  // CONCAT_WS leaves out NULL values, so the line of a user without a subscription has no interval
  // and is one word shorter.
  std::vector<std::string> summaries() const {
    return must(Transactor(db).fetch_all<std::string>(R"(
        SELECT CONCAT_WS(' ', user_token, payments_namespace, lifetime_net_spend_usd_cents, is_active_subscriber,
          maybe_subscription_interval, maybe_reengagement_score)
        FROM user_spend_summaries ORDER BY 1)"));
  }
};

TEST_F(SpendRollup, RecalculatesEachDayOfItsWindowInEveryCycle) {
  add_event("ann", day, 1000);
  add_event("ann", day + 12h, 500, {{"event_type", "credit_pack_purchase"}, {"maybe_credits_granted", 50}});
  add_event("ann", day + 24h, -300);
  add_event("ann", day, 7, {{"payments_namespace", "murmela"}});
  // Neither this event nor the next, which has no user, may appear in a row.
  add_event("ann", day, 9999, {{"is_production", false}});
  add_event("ann", day, 9999, {{"maybe_user_token", std::nullopt}});
  // 40 days ago, so it is outside the daily window but still counts for the lifetime in the
  // summary.
  add_event("ann", day - days(20), 9999);
  // An amount of 0 is neither payment nor refund and produces no daily row.
  add_event("ben", day, 0);
  run_a_cycle();
  EXPECT_THAT(daily_rows(), ElementsAre("ann murmela 0 7 0 7 0 7 1 0", "ann zentile 0 1000 500 1500 0 1500 2 50",
                                        "ann zentile 1 0 0 0 300 -300 0 0"));
  // The last second of the day still belongs to it. The second cycle must replace the existing
  // row: the refunds rise from 0 to 100 and the net falls from 1500 to 1400.
  add_event("ann", day + 24h - 1s, -100);
  run_a_cycle();
  EXPECT_EQ(daily_rows().at(1), "ann zentile 0 1000 500 1500 100 1400 2 50");
  // 1000 + 500 - 300 - 100 + 9999, with the event from before the window.
  EXPECT_THAT(summaries().at(1), testing::StartsWith("ann zentile 11099 "));
}

TEST_F(SpendRollup, SummarisesEveryUserWithTheSubscriptionThatExpiresLast) {
  // 100 dollars give 468 points and the recency gives 300, which makes the 768 below.
  for (auto user : {"ann", "ben", "cy", "dee", "eve"}) add_event(user, day, 10'000);
  // This payment is within the 14 days of the threshold, so the score for this namespace is 0.
  add_event("ann", utc_now(), 5, {{"payments_namespace", "murmela"}});
  add_event("tester", day, 5, {{"is_production", false}});
  add_subscription("ann", "active", "month", days(3));
  add_subscription("ben", "trialing", "year", days(3));
  // Has expired, so the user isn't active, but the interval is still shown.
  add_subscription("cy", "active", "month", days(-3));
  // Expires later than the active subscription of the same user and therefore decides: not active,
  // with a yearly interval.
  add_subscription("dee", "past_due", "year", days(9));
  add_subscription("dee", "active", "month", days(3));
  run_a_cycle();
  EXPECT_THAT(summaries(),
              ElementsAre("ann murmela 5 0 0", "ann zentile 10000 1 month 768", "ben zentile 10000 1 year 768",
                          "cy zentile 10000 0 month 768", "dee zentile 10000 0 year 768", "eve zentile 10000 0 768"));
}

TEST_F(SpendRollup, ReportsUnreadableEventsAndContinues) {
  // The unknown type makes the summary of this user fail, while the next user must still get one.
  add_event("ann", day, 1, {{"event_type", "gift"}});
  add_event("ben", day + 24h, 2);
  run_a_cycle({"spend-rollup: summary error", "user=ann ns=zentile: "});
  EXPECT_THAT(summaries(), ElementsAre(testing::StartsWith("ben zentile 2 ")));

  // The unknown namespace breaks the aggregation of its day and the list of namespaces. The event
  // two days later must still reach its daily row.
  add_event("cy", day, 3, {{"payments_namespace", "other"}});
  add_event("ben", day + 48h, 4);
  run_a_cycle({"spend-rollup: daily aggregation error", "spend-rollup: namespace list error"});
  EXPECT_THAT(daily_rows(), testing::Contains("ben zentile 2 4 0 4 0 4 1 0"));
}

TEST_F(SpendRollup, IsHealthyAgainAfterACycleWithoutPayments) {
  // With a window of 0 days, the daily pass doesn't reach this event, so the failures come from
  // the summaries.
  add_event("ann", day, 1, {{"payments_namespace", "other"}});
  Health health;
  RunningProgram job("spend_rollup_job", {{"MYSQL_URL", db.url()},
                                          {"HTTP_BIND_ADDRESS", health.address},
                                          {"BACKFILL_DAYS", "0"},
                                          {"QUERY_DELAY_MILLIS", "10"},
                                          {"SLEEP_BETWEEN_CYCLES_SECONDS", "0"}});
  EXPECT_TRUE(health.eventually_returns(500)) << job.log();
  // Without events there is nothing left to fail, and the next cycles must make the job healthy
  // without a restart.
  must(Transactor(db).execute("DELETE FROM user_spend_events"));
  EXPECT_TRUE(health.eventually_returns(200)) << job.log();
}

TEST(BackfillStartDate, IsTheGivenDateOrTheGivenNumberOfDaysAgo) {
  Date today = 2026y / 3 / 2;
  // A given date takes precedence over the number of days, even if it is in the future.
  EXPECT_EQ(resolve_start_date({.backfill_start_date = 2030y / 1 / 1, .backfill_days = 1}, today), 2030y / 1 / 1);
  EXPECT_EQ(resolve_start_date({.backfill_days = 2}, today), 2026y / 2 / 28);
  // A negative number must not lead to a start after today.
  EXPECT_EQ(resolve_start_date({.backfill_days = -5}, today), today);
  // A huge number must not overflow. It ends at the same earliest date that applies without any
  // setting.
  EXPECT_EQ(resolve_start_date({.backfill_days = INT64_MAX}, today), 2020y / 1 / 1);
  EXPECT_EQ(resolve_start_date({}, today), 2020y / 1 / 1);
}

}  // namespace
