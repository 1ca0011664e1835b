/*
 * Derives a user's spend statistics from a sorted list of payment events, and a win-back score
 * from the finished statistics. compute_summary passes one record through four steps, and each
 * step scans the events again with its own conditions, so no step depends on the result of
 * another. Sums are kept in 128 bits and limited to the range of the field only when they are
 * stored. reengagement_score needs the finished record, because it reads the days since the last
 * payment and the lifetime net spend.
 */
#include "service/job/spend_rollup_job/job/spend_summary.h"

#include <cmath>

using namespace std::chrono;
using Event = mysql_queries::UserSpendEventRow;
using Events = std::span<const Event>;
using Summary = mysql_queries::UserSpendSummaryRecord;

namespace {

using Cents = __int128;  // large enough for any sum of amounts

template <class Condition>
Cents sum_of(Events events, Condition counts) {
  Cents sum = 0;
  for (const Event& event : events)
    if (counts(event)) sum += event.amount_usd_cents;
  return sum;
}
// A negative sum becomes 0 instead of wrapping around to a huge number.
uint64_t as_unsigned(Cents sum) { return std::clamp<Cents>(sum, 0, UINT64_MAX); }
int64_t as_signed(Cents sum) { return std::clamp<Cents>(sum, INT64_MIN, INT64_MAX); }

bool is_payment(const Event& event) { return event.amount_usd_cents > 0; }
bool is_refund(const Event& event) { return event.amount_usd_cents < 0; }
bool pays_for_subscription(const Event& event) {
  using enum PaymentEventType;
  auto type = event.event_type;
  return is_payment(event) &&
         (type == SubscriptionInitial || type == SubscriptionRenewal || type == SubscriptionProrationUpgrade);
}
bool pays_for_credits(const Event& event) {
  return is_payment(event) && event.event_type == PaymentEventType::CreditPackPurchase;
}

// Rounds toward zero, so that an event a few hours after `now` has the same age as one a few hours before it.
int64_t age_in_days(const Event& event, DateTime now) { return (now - event.payment_occurred_at) / days(1); }

sys_days week_start(DateTime time) {
  auto day = floor<days>(time);
  // The difference of two weekdays is between 0 and 6 days, so a Sunday goes back 6 days to its
  // Monday and not forward to the next one.
  return day - (weekday(day) - Monday);
}
// Returns 0 for this week, 1 for last week and so on.
int64_t week_index(const Event& event, DateTime now) {
  // Both dates are Mondays, so the division is exact. Next week has the index -1, which the
  // callers filter out.
  return (week_start(now) - week_start(event.payment_occurred_at)) / weeks(1);
}
year year_of(DateTime time) { return Date(floor<days>(time)).year(); }

void add_lifetime(Summary& summary, Events events) {
  summary.lifetime_gross_spend_usd_cents = as_unsigned(sum_of(events, is_payment));
  summary.lifetime_subscription_spend_usd_cents = as_unsigned(sum_of(events, pays_for_subscription));
  summary.lifetime_credits_spend_usd_cents = as_unsigned(sum_of(events, pays_for_credits));
  // Refunds are negative, so the sum must change its sign before as_unsigned would turn it into 0.
  summary.lifetime_refund_usd_cents = as_unsigned(-sum_of(events, is_refund));
  // The two sums are added before the limit applies. Payments of 100 and refunds of 300 give 0.
  summary.lifetime_net_spend_usd_cents = as_unsigned(sum_of(events, is_payment) + sum_of(events, is_refund));
  summary.lifetime_payment_count = std::ranges::count_if(events, is_payment);
  summary.lifetime_refund_count = std::ranges::count_if(events, is_refund);
}

// Relies on the order of the events. Without a payment, the fields keep their initial values.
void add_first_and_last_payment(Summary& summary, Events events, DateTime now) {
  auto first = std::ranges::find_if(events, is_payment);
  if (first == events.end()) return;
  // Needs no check of its own, since the search from the front has already found a payment.
  auto last = std::find_if(events.rbegin(), events.rend(), is_payment);
  summary.maybe_first_payment_at = first->payment_occurred_at;
  summary.first_spend_usd_cents = first->amount_usd_cents;
  // A payment 25 hours ahead of `now` has the age -1, which is stored as 0.
  summary.maybe_days_since_first_payment = std::max<int64_t>(age_in_days(*first, now), 0);
  summary.maybe_last_payment_at = last->payment_occurred_at;
  summary.last_spend_usd_cents = last->amount_usd_cents;
  summary.maybe_days_since_last_payment = std::max<int64_t>(age_in_days(*last, now), 0);
}

void add_windows(Summary& summary, Events events, DateTime now) {
  // The upper limit is excluded, so an event that is exactly 7 days old counts for the previous 7
  // days and not for the current ones. Events less than 24 hours ahead of `now` have the age 0 and
  // are included.
  auto net_of_days = [&](int64_t from, int64_t below) {
    return as_signed(sum_of(events, [&](const Event& event) {
      auto age = age_in_days(event, now);
      return from <= age && age < below;
    }));
  };
  summary.net_spend_7d_usd_cents = net_of_days(0, 7);
  summary.net_spend_prev_7d_usd_cents = net_of_days(7, 14);
  summary.net_spend_14d_usd_cents = net_of_days(0, 14);
  summary.net_spend_prev_14d_usd_cents = net_of_days(14, 28);
  summary.net_spend_30d_usd_cents = net_of_days(0, 30);
  summary.net_spend_prev_30d_usd_cents = net_of_days(30, 60);
  summary.net_spend_60d_usd_cents = net_of_days(0, 60);
  summary.net_spend_90d_usd_cents = net_of_days(0, 90);
  summary.net_spend_this_year_usd_cents =
      as_signed(sum_of(events, [&](const Event& event) { return year_of(event.payment_occurred_at) == year_of(now); }));

  auto average_of_weeks = [&](int64_t count) {
    auto net = sum_of(events, [&](const Event& event) {
      auto index = week_index(event, now);
      return 0 <= index && index < count;
    });
    // Divides by the full number of weeks, even if the user has paid in few of them, and before
    // the limit applies. The fraction is dropped: -10 over 4 weeks gives -2.
    return as_signed(net / count);
  };
  summary.avg_weekly_net_spend_4w_usd_cents = average_of_weeks(4);
  summary.avg_weekly_net_spend_12w_usd_cents = average_of_weeks(12);
}

void add_active_weeks(Summary& summary, Events events, DateTime now) {
  // The set keeps one entry for several payments in a week, and its first element is the most
  // recent active week.
  std::set<int64_t> active;
  for (const Event& event : events)
    if (auto index = week_index(event, now); is_payment(event) && index >= 0) active.insert(index);
  if (active.empty()) return;

  // Counts the indexes below `count`. With the active weeks 1, 5 and 12, the last 4 weeks contain
  // one and the last 12 contain two.
  auto in_last = [&](int64_t count) { return std::distance(active.begin(), active.lower_bound(count)); };
  summary.active_weeks_in_last_4 = in_last(4);
  summary.active_weeks_in_last_8 = in_last(8);
  summary.active_weeks_in_last_12 = in_last(12);
  summary.active_weeks_in_last_24 = in_last(24);
  summary.active_weeks_in_last_52 = in_last(52);
  while (active.contains(summary.consecutive_active_weeks)) ++summary.consecutive_active_weeks;
  // The index of the latest active week is also the number of weeks without a payment since then,
  // including the current one.
  summary.consecutive_inactive_weeks = *active.begin();
  summary.maybe_weeks_since_last_spend = *active.begin();
}

// Limits a part of the score to the range from 0 to 1. Unusual settings can make it NaN, which counts as 0.
double share(double part) { return std::fmin(std::fmax(part, 0), 1); }

}  // namespace

Summary compute_summary(Events events, DateTime now) {
  Summary summary{};
  add_lifetime(summary, events);
  add_first_and_last_payment(summary, events, now);
  add_windows(summary, events, now);
  add_active_weeks(summary, events, now);
  return summary;
}

uint32_t reengagement_score(const Summary& summary, const ReengagementRule& rule) {
  auto days_away = summary.maybe_days_since_last_payment;
  // The comparison with the threshold also ensures that the subtraction for the recency can't go
  // below 0.
  if (!days_away || *days_away < rule.active_threshold_days || summary.lifetime_net_spend_usd_cents == 0) return 0;
  double dollars = summary.lifetime_net_spend_usd_cents / 100.0;
  // The logarithm makes the first dollars count most. With a cap of 1000, 100 dollars already give
  // about 468 of the 700 points.
  double value = 700 * share(std::log1p(dollars) / std::log1p(rule.value_cap_dollars));
  // With a threshold of 14 and a decay of 350, 189 days give 1 - 175 / 350, so 150 points.
  double recency = 300 * share(1 - (*days_away - rule.active_threshold_days) / rule.decay_days);
  return std::lround(value + recency);
}
