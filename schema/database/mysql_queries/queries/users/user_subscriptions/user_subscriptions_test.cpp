/*
 * Runs the subscription queries against a test database and checks which rows they find, change or
 * leave out. Each test fills the table through `subscribe`, whose defaults describe a subscription
 * that counts as active, and overrides just the columns that matter to it. The rows are then read
 * back through the query under test, or with plain SQL where the stored columns themselves are of
 * interest. Rows that must be left out sit next to ones that must be found, so a missing filter
 * shows up as an extra slug.
 */
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

#include <gmock/gmock.h>

#include "lib/time/time.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using enum PaymentsNamespace;

class UserSubscriptionsTest : public testing::Test {
 protected:
  // Inserts a live subscription of ann's, which the tests recognize by its slug. `columns` can override its values.
  void subscribe(std::string_view slug, Columns columns = {}) {
    // An entry in `columns` wins over the default of the same name, so passing nullopt stores NULL
    // instead of the default. The token and Stripe id are built from the slug: "late" gives
    // "subscription_late" and "sub_late".
    db.insert("user_subscriptions",
              with_defaults(std::move(columns), {{"token", "subscription_" + std::string(slug)},
                                                 {"user_token", ann},
                                                 {"subscription_namespace", Zentile},
                                                 {"subscription_product_slug", slug},
                                                 {"maybe_stripe_subscription_id", "sub_" + std::string(slug)},
                                                 {"maybe_stripe_customer_id", "cus_1"},
                                                 {"maybe_stripe_product_id", "prod_1"},
                                                 {"maybe_stripe_subscription_status", "active"},
                                                 {"subscription_expires_at", now + std::chrono::hours(1)}}));
  }
  std::string owned(PaymentsNamespace payments_namespace = Zentile) {
    auto found = must(find_subscription_for_owner_user(db, ann, payments_namespace));
    return found ? found->subscription_product_slug : "none";
  }
  std::vector<std::string> active() {
    std::vector<std::string> slugs;
    for (const auto& row : must(list_active_user_subscriptions(db, ann.text)))
      slugs.push_back(row.subscription_product_slug);
    return slugs;
  }

  TestDatabase db;
  // Read before a test inserts its rows, so an expiry of exactly `now` no longer lies in the
  // future when a query runs.
  DateTime now = utc_now();
  // These are bare tokens without a row in the users table. A test whose query returns usernames
  // has to replace `ann` first.
  UserToken ann{"user_ann"}, ben{"user_ben"};
};

// The order of the members matters, because the upsert test fills `expected` by position.
struct StoredSubscription {
  std::string token, user_token, subscription_namespace, subscription_product_slug;
  std::optional<std::string> maybe_stripe_customer_id, maybe_stripe_product_id, maybe_stripe_price_id,
      maybe_stripe_recurring_interval, maybe_stripe_subscription_status;
  std::optional<bool> maybe_stripe_invoice_is_paid, maybe_stripe_is_production;
  std::optional<DateTime> maybe_stripe_billing_cycle_anchor;
  DateTime subscription_start_at, current_billing_period_start_at, current_billing_period_end_at,
      subscription_expires_at;
  std::optional<DateTime> maybe_cancel_at, maybe_canceled_at;
  uint32_t version;
};

TEST_F(UserSubscriptionsTest, UpsertingAKnownSubscriptionUpdatesItsRow) {
  auto stored = [&] {
    return must(Transactor(db).fetch_one<StoredSubscription>(
        "SELECT * FROM user_subscriptions WHERE maybe_stripe_subscription_id = 'sub_1'"));
  };
  auto day = [](int number) { return DateTime(std::chrono::days(20000 + number)); };
  // This row shares the user, namespace, customer and product of the first upsert, so those values
  // alone must not make the upsert pick it.
  subscribe("other");
  must(upsert_user_subscription(db, {.user_token = ann.text,
                                     .subscription_namespace = Zentile,
                                     .subscription_product_slug = "basic",
                                     .stripe_subscription_id = "sub_1",
                                     .maybe_stripe_customer_id = "cus_1",
                                     .maybe_stripe_product_id = "prod_1",
                                     .maybe_stripe_price_id = "price_1",
                                     .maybe_stripe_recurring_interval = StripeRecurringInterval::Month,
                                     .maybe_stripe_subscription_status = StripeSubscriptionStatus::PastDue,
                                     .maybe_stripe_invoice_is_paid = true,
                                     .maybe_stripe_is_production = true,
                                     .maybe_stripe_billing_cycle_anchor = day(1),
                                     .subscription_start_at = day(2),
                                     .current_billing_period_start_at = day(3),
                                     .current_billing_period_end_at = day(4),
                                     .subscription_expires_at = day(5),
                                     .maybe_cancel_at = day(6),
                                     .maybe_canceled_at = day(7)}));
  auto first = stored();
  // The token is generated, so only its prefix is known in advance and `expected` takes the rest
  // from the stored row.
  EXPECT_TRUE(first.token.starts_with("subscription_"));
  StoredSubscription expected{first.token, ann.text,   "zentile", "basic", "cus_1", "prod_1", "price_1",
                              "month",     "past_due", true,      true,    day(1),  day(2),   day(3),
                              day(4),      day(5),     day(6),    day(7),  1};
  EXPECT_EQ(debug(first), debug(expected));

  must(upsert_user_subscription(db, {.user_token = ben.text,
                                     .subscription_namespace = Murmela,
                                     .subscription_product_slug = "pro",
                                     .stripe_subscription_id = "sub_1",
                                     .maybe_stripe_customer_id = "cus_2",
                                     .maybe_stripe_product_id = "prod_2",
                                     .maybe_stripe_is_production = false,
                                     .subscription_start_at = day(12),
                                     .current_billing_period_start_at = day(13),
                                     .current_billing_period_end_at = day(14),
                                     .subscription_expires_at = day(15)}));
  // The user, customer id, production flag and start date keep their first values. The namespace,
  // product, expiry and billing period are replaced, while the price, interval, status, anchor and
  // cancellation dates that the second call left out become NULL. The paid flag turns false
  // because the new period starts on day 13, after the stored one ended on day 4.
  expected = {first.token,  ann.text,     "murmela", "pro",        "cus_1", "prod_2", std::nullopt, std::nullopt,
              std::nullopt, false,        true,      std::nullopt, day(2),  day(13),  day(14),      day(15),
              std::nullopt, std::nullopt, 2};
  EXPECT_EQ(debug(stored()), debug(expected));
}

TEST_F(UserSubscriptionsTest, APaymentCountsForOnePeriod) {
  // The stored period ended five days ago, yet the first case keeps its payment, so the start of
  // the new period decides and not the clock.
  const DateTime end = now - std::chrono::days(5);
  // Each case holds the stored flag, the start of the new period in seconds after the stored end,
  // and the flag expected afterwards, with "-" for NULL. A payment survives a start at -1, which
  // still lies in the stored period, and is reset to 0 by a start at 0 or 1. A NULL flag stays
  // NULL even when a new period begins.
  const std::tuple<std::optional<bool>, int, std::string> cases[] = {{true, -1, "1"},         {true, 0, "0"},
                                                                     {true, 1, "0"},          {false, -1, "0"},
                                                                     {std::nullopt, -1, "-"}, {std::nullopt, 0, "-"}};
  for (const auto& [is_paid, seconds_after_end, kept] : cases) {
    must(Transactor(db).execute("DELETE FROM user_subscriptions"));
    subscribe("year", {{"maybe_stripe_invoice_is_paid", is_paid}, {"current_billing_period_end_at", end}});
    // The call leaves out the paid flag, so the value stored afterwards is derived from the old
    // row.
    must(upsert_user_subscription(db, {.stripe_subscription_id = "sub_year",
                                       .current_billing_period_start_at = end + std::chrono::seconds(seconds_after_end),
                                       .current_billing_period_end_at = end + std::chrono::days(365)}));
    EXPECT_EQ(must(Transactor(db).fetch_one<std::string>(
                  "SELECT COALESCE(maybe_stripe_invoice_is_paid, '-') FROM user_subscriptions")),
              kept)
        << seconds_after_end;
  }
}

TEST_F(UserSubscriptionsTest, FindsTheOldestSubscriptionThatHasNotEnded) {
  // Each of these seven rows differs from the defaults in one column that rules it out for
  // `owned`. They are inserted first, so one that slipped through would also win as the oldest
  // below.
  subscribe("canceled", {{"maybe_stripe_subscription_status", "canceled"}});
  subscribe("never_paid", {{"maybe_stripe_subscription_status", "incomplete_expired"}});
  subscribe("expired", {{"subscription_expires_at", now}});
  subscribe("without_status", {{"maybe_stripe_subscription_status", std::nullopt}});
  subscribe("without_customer", {{"maybe_stripe_customer_id", std::nullopt}});
  subscribe("without_stripe", {{"maybe_stripe_subscription_id", std::nullopt}});
  subscribe("of_ben", {{"user_token", ben}});
  EXPECT_EQ(owned(), "none");
  // The active list keeps rows with an ended or missing status and rows without Stripe ids. Here
  // it drops just the expired row and ben's.
  EXPECT_THAT(active(), ElementsAre("canceled", "never_paid", "without_status", "without_customer", "without_stripe"));

  // The 2 checks that a nonzero flag reads as true.
  subscribe("voices", {{"subscription_namespace", "murmela"}, {"maybe_stripe_invoice_is_paid", 2}});
  subscribe("late", {{"maybe_stripe_subscription_status", "past_due"}});
  subscribe("newer");
  // Both `late` and `newer` qualify, since past_due doesn't end a subscription, and the older one
  // wins.
  EXPECT_EQ(owned(), "late");
  EXPECT_EQ(owned(Murmela), "voices");
  EXPECT_FALSE(must(find_subscription_for_owner_user(db, ann, Zentile))->stripe_invoice_is_paid);
  EXPECT_TRUE(must(find_subscription_for_owner_user(db, ann, Murmela))->stripe_invoice_is_paid);
}

TEST_F(UserSubscriptionsTest, FindsAnotherPaidPlan) {
  auto has_other = [&] { return must(has_other_paid_subscription(db, ann, Zentile, "sub_own")); };
  subscribe("own");
  for (auto status : {"canceled", "incomplete", "incomplete_expired", "unpaid"})
    subscribe(status, {{"maybe_stripe_subscription_status", status}});
  subscribe("expired", {{"subscription_expires_at", now}});
  subscribe("voices", {{"subscription_namespace", Murmela}});
  subscribe("of_ben", {{"user_token", ben}});
  // Apart from `own`, which is excluded by its Stripe id, each row so far fails on its status,
  // expiry, namespace or user.
  EXPECT_FALSE(has_other());
  subscribe("late", {{"maybe_stripe_subscription_status", "past_due"}});
  EXPECT_TRUE(has_other());
}

TEST_F(UserSubscriptionsTest, ListsEachMonthOfAPaidYearOnce) {
  // The period starts on a 31st, so shorter months have to fall back to their last day, and it
  // includes the leap day of 2028.
  const Columns yearly{{"maybe_stripe_recurring_interval", "year"},
                       {"maybe_stripe_invoice_is_paid", true},
                       {"current_billing_period_start_at", "2027-08-31 15:00:00"},
                       {"current_billing_period_end_at", "2028-08-31 15:00:00"}};
  // This row starts without a payment and is listed only because its invoice is marked as paid
  // below. Each of the other rows then differs from it in one way that keeps it out.
  subscribe("year", with_defaults({{"maybe_stripe_invoice_is_paid", std::nullopt}}, yearly));
  subscribe("of_voices", with_defaults({{"subscription_namespace", Murmela}}, yearly));
  subscribe("month", with_defaults({{"maybe_stripe_recurring_interval", "month"}}, yearly));
  subscribe("unpaid", with_defaults({{"maybe_stripe_invoice_is_paid", std::nullopt}}, yearly));
  for (auto status : {"past_due", "canceled", "incomplete", "trialing"})
    subscribe(status, with_defaults({{"maybe_stripe_subscription_status", status}}, yearly));
  must(mark_subscription_invoice_as_paid(db, "sub_year"));

  // Each pair is a time and the month listed then. The first month falls due on 2027-09-30 at
  // 15:00:00, one month into the period, and not a second earlier. October is back on the 31st, so
  // the day follows from the period's start and not from the month before. If several months are
  // outstanding, just the latest is listed: a second before February falls due that is January,
  // without November and December. Nothing is listed once the period has ended.
  const std::pair<std::string_view, std::string_view> due[] = {
      {"2027-09-30 14:59:59", ""},
      {"2027-09-30 15:00:00", "sub_year 2027-09-30"},
      {"2027-10-31 14:59:59", ""},
      {"2027-10-31 15:00:00", "sub_year 2027-10-31"},
      {"2028-02-29 14:59:59", "sub_year 2028-01-31"},  // after an outage
      {"2028-02-29 15:00:00", "sub_year 2028-02-29"},
      {"2028-08-31 14:59:59", "sub_year 2028-07-31"},
      {"2028-08-31 15:00:00", ""},
  };
  // `SET timestamp` changes the clock of one session only, so a single connection makes the
  // listing run in the session that was just set.
  mysql::Pool connection({.url = db.url(), .max_connections = 1});
  for (auto [time, ledger_ref] : due) {
    must(Transactor(connection).execute("SET timestamp = UNIX_TIMESTAMP(?)", time));
    std::string listed;
    for (const auto& month : must(list_due_months_of_yearly_plans(connection))) listed += month.ledger_ref;
    EXPECT_EQ(listed, ledger_ref) << time;
    // The ledger entry marks the month as handled. Without it, September would still be listed at
    // 2027-10-31 14:59:59.
    if (!listed.empty()) db.insert("wallet_ledger_entries", {{"maybe_entity_ref", listed}});
  }
}

TEST_F(UserSubscriptionsTest, SubscriptionWithoutAProductIsAnError) {
  // A missing customer id makes `owned` give "none", but a missing product id makes the query
  // fail.
  subscribe("odd", {{"maybe_stripe_product_id", std::nullopt}});
  auto found = find_subscription_for_owner_user(db, ann, Zentile);
  ASSERT_FALSE(found);
  EXPECT_THAT(found.error().display(), testing::HasSubstr("stripe_product_id"));
}

TEST_F(UserSubscriptionsTest, IsFoundByStripeIdInAnyState) {
  // The lookup by Stripe id ignores deletion, expiry and namespace, and returns the namespace as
  // stored text.
  subscribe("old", {{"subscription_namespace", "gone"},
                    {"subscription_expires_at", "2020-01-01 00:00:00"},
                    {"deleted_at", now},
                    {"maybe_stripe_is_production", 0}});
  auto found = must(get_user_subscription_by_stripe_subscription_id(db, "sub_old"));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->token, "subscription_old");
  EXPECT_EQ(found->subscription_namespace, "gone");
  EXPECT_EQ(found->maybe_stripe_is_production, false);
  EXPECT_FALSE(must(get_user_subscription_by_stripe_subscription_id(db, "sub_none")));
  EXPECT_THAT(active(), IsEmpty());
}

TEST_F(UserSubscriptionsTest, FindsTheUsersOfAStripeCustomer) {
  // This has to come before the first `subscribe`, which stores the token held in `ann`.
  ann = make_user(db, {.username = "ann"});
  auto gone = make_user(db, {.username = "gone", .columns = {{"mod_deleted_at", now}}});
  subscribe("first", {{"created_at", "2024-05-01 12:00:00"}});
  subscribe("second", {{"created_at", "2024-05-03 12:00:00"}});
  subscribe("voices", {{"created_at", "2024-05-02 12:00:00"}, {"subscription_namespace", "murmela"}});
  subscribe("deleted", {{"deleted_at", now}, {"maybe_stripe_customer_id", "cus_0"}});
  subscribe("another", {{"maybe_stripe_customer_id", "cus_0"}});
  subscribe("none", {{"maybe_stripe_customer_id", std::nullopt}});
  // This row shares customer cus_1, so it is the user's `mod_deleted_at` that keeps it out of the
  // lookup.
  subscribe("of_gone", {{"user_token", gone}});
  subscribe("of_ben", {{"user_token", ben}, {"maybe_stripe_customer_id", "cus_ben"}});

  std::vector<std::string> users;
  for (const auto& row : must(lookup_users_by_stripe_customer_id(db, "cus_1")))
    users.push_back(fmt::format("{} {} {}", *row.maybe_stripe_subscription_id, row.username, row.email_address));
  // The newest `created_at` comes first, whatever the namespace, and ann is repeated for each
  // subscription.
  EXPECT_THAT(users, ElementsAre("sub_second ann ann@example.com", "sub_voices ann ann@example.com",
                                 "sub_first ann ann@example.com"));
  EXPECT_THAT(must(lookup_users_by_stripe_customer_id(db, "cus_none")), IsEmpty());

  std::vector<std::string> customers;
  for (const auto& row : must(list_stripe_customer_ids_for_user_subscriptions(db, ann)))
    customers.push_back(fmt::format("{} {}", row.subscription_namespace, row.stripe_customer_id));
  // Rows with the same namespace and customer are merged, so `first` and `second` give one
  // "zentile cus_1". The result is sorted by namespace and then by customer id.
  EXPECT_THAT(customers, ElementsAre("murmela cus_1", "zentile cus_0", "zentile cus_1"));
}

}  // namespace
}  // namespace mysql_queries
