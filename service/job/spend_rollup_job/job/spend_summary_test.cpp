/*
 * Checks the statistics and the score with short lists of events placed relative to a fixed time,
 * so that the results don't depend on the day of the run. summary_of passes the events to
 * compute_summary, and the score cases pass its result on to reengagement_score. The amounts and
 * ages lie at the limits, such as the exact edge of a window, the start of a week and sums beyond
 * 64 bits.
 */
#include "service/job/spend_rollup_job/job/spend_summary.h"

#include <gtest/gtest.h>

namespace {

using namespace std::chrono;
using enum PaymentEventType;
using Event = mysql_queries::UserSpendEventRow;

// Only 30 minutes into the week, so an event of an hour ago already belongs to last week.
constexpr DateTime now = sys_days(2026y / 3 / 2) + 30min;  // a Monday

// A negative age gives an event in the future. Tests must list the greatest age first, because
// compute_summary expects sorted events.
Event ago(seconds age, int64_t cents, PaymentEventType type = CreditPackPurchase) { return {now - age, cents, type}; }
auto summary_of(std::vector<Event> events) { return compute_summary(events, now); }

TEST(SpendSummary, DistinguishesPaymentsFromRefundsByTheirSign) {
  // Some types contradict the sign: the renewal of -1 is a refund, and the refund of 4 is a
  // payment that belongs to neither subscriptions nor credits. The event of 0 is neither payment
  // nor refund.
  auto summary = summary_of({ago(days(100), -1, SubscriptionRenewal), ago(days(90), 1000, SubscriptionInitial),
                             ago(days(80), 200, SubscriptionProrationUpgrade), ago(days(70), 30),
                             ago(72h - 1min, 4, Refund), ago(1h, -50, Chargeback), ago(1min, 0)});
  EXPECT_EQ(summary.lifetime_gross_spend_usd_cents, 1234u);
  EXPECT_EQ(summary.lifetime_subscription_spend_usd_cents, 1200u);
  EXPECT_EQ(summary.lifetime_credits_spend_usd_cents, 30u);
  EXPECT_EQ(summary.lifetime_refund_usd_cents, 51u);
  EXPECT_EQ(summary.lifetime_net_spend_usd_cents, 1183u);
  EXPECT_EQ(summary.lifetime_payment_count, 4u);
  EXPECT_EQ(summary.lifetime_refund_count, 2u);
  EXPECT_EQ(summary.maybe_first_payment_at, now - days(90));
  EXPECT_EQ(summary.first_spend_usd_cents, 1000u);
  EXPECT_EQ(summary.maybe_days_since_first_payment, 90u);
  EXPECT_EQ(summary.last_spend_usd_cents, 4u);
  // The last payment was a minute less than 72 hours ago, which rounds down to 2 days.
  EXPECT_EQ(summary.maybe_days_since_last_payment, 2u);
}

TEST(SpendSummary, HasNoPaymentAndNoNegativeLifetimeWithRefundsOnly) {
  auto summary = summary_of({ago(1min, -7), ago(1s, -3)});
  EXPECT_EQ(summary.lifetime_net_spend_usd_cents, 0u);
  EXPECT_EQ(summary.net_spend_7d_usd_cents, -10);
  // -10 / 4 is -2.5, and the fraction is dropped.
  EXPECT_EQ(summary.avg_weekly_net_spend_4w_usd_cents, -2);
  EXPECT_FALSE(summary.maybe_last_payment_at);
  EXPECT_FALSE(summary.maybe_weeks_since_last_spend);
  EXPECT_EQ(summary.active_weeks_in_last_4, 0);
}

TEST(SpendSummary, WindowsAreExactToTheSecond) {
  // Each event has its own binary digit, so that a sum shows which events it contains.
  auto summary =
      summary_of({ago(days(90), 256), ago(days(61), 128), ago(days(60), 64), ago(days(30), 32), ago(days(28), 16),
                  ago(days(14), 8), ago(days(7), 4), ago(days(7) - 1s, 2), ago(-23h, 1), ago(-25h, 512)});
  EXPECT_EQ(summary.net_spend_7d_usd_cents, 0b11);
  EXPECT_EQ(summary.net_spend_prev_7d_usd_cents, 0b100);
  EXPECT_EQ(summary.net_spend_14d_usd_cents, 0b111);
  EXPECT_EQ(summary.net_spend_prev_14d_usd_cents, 0b1000);
  EXPECT_EQ(summary.net_spend_30d_usd_cents, 0b11111);
  EXPECT_EQ(summary.net_spend_prev_30d_usd_cents, 0b100000);
  EXPECT_EQ(summary.net_spend_60d_usd_cents, 0b111111);
  EXPECT_EQ(summary.net_spend_90d_usd_cents, 0b11111111);
  // 60 days ago is January 1 and 61 days ago is December 31, so 64 is included and 128 isn't. The
  // year has no limit at `now`, so 512 counts here although it is in none of the windows of days.
  EXPECT_EQ(summary.net_spend_this_year_usd_cents, 0b1001111111);
  EXPECT_EQ(summary.maybe_days_since_last_payment, 0u);
}

TEST(SpendSummary, WeeksBeginOnMonday) {
  // The week indexes are 12, 5, 1 and -1. The first is just outside the last 12 weeks and the last
  // is in the future, so the averages are 1200 / 4 and 2400 / 12.
  auto lapsed = summary_of({ago(weeks(12), 9999), ago(weeks(5), 1200), ago(1h, 1200), ago(-weeks(1), 9999)});
  EXPECT_EQ(lapsed.consecutive_active_weeks, 0u);
  EXPECT_EQ(lapsed.consecutive_inactive_weeks, 1u);
  EXPECT_EQ(lapsed.maybe_weeks_since_last_spend, 1u);
  EXPECT_EQ(lapsed.active_weeks_in_last_4, 1);
  EXPECT_EQ(lapsed.active_weeks_in_last_12, 2);
  EXPECT_EQ(lapsed.avg_weekly_net_spend_4w_usd_cents, 300);
  EXPECT_EQ(lapsed.avg_weekly_net_spend_12w_usd_cents, 200);

  std::vector<Event> every_week;
  for (int week = 59; week >= 0; --week) every_week.push_back(ago(weeks(week), INT64_MAX));
  auto steady = summary_of(every_week);
  EXPECT_EQ(steady.consecutive_active_weeks, 60u);
  // All weeks are active, so the counts are 8, 24 and 52.
  EXPECT_EQ(steady.active_weeks_in_last_8 + steady.active_weeks_in_last_24 + steady.active_weeks_in_last_52, 84);
  EXPECT_EQ(steady.net_spend_90d_usd_cents, INT64_MAX);
  // The sum of 12 such amounts exceeds 64 bits, but their average fits again. Limiting the sum
  // before the division would give a twelfth of this.
  EXPECT_EQ(steady.avg_weekly_net_spend_12w_usd_cents, INT64_MAX);
}

TEST(ReengagementScore, GrowsWithTheSpendAndFadesWithTheDays) {
  // The second case is above the cap and halfway through the decay: 700 + 150. In the third, the
  // 386 days after the threshold exceed the decay of 350, which leaves only the 700.
  const std::tuple<int64_t, int, uint32_t> cases[] = {{100'000, 14, 1000}, {900'000, 189, 850}, {100'000, 400, 700},
                                                      {100'000, 13, 0},    {10'000, 14, 768},   {5000, 100, 625},
                                                      {-5000, 100, 0}};
  for (auto [cents, days_away, score] : cases)
    EXPECT_EQ(reengagement_score(summary_of({ago(days(days_away), cents)}), {1000, 14, 350}), score) << cents;
  // A cap of 0 divides by 0 and gives infinity, which is limited to 1. The recency is 0 / 0, which
  // counts as 0.
  EXPECT_EQ(reengagement_score(summary_of({ago(days(14), 100)}), {0, 14, 0}), 700u);
}

}  // namespace
