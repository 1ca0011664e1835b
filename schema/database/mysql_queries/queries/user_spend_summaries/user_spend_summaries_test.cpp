/*
 * Checks the queries on user_spend_summaries against a test database: that columns land in the
 * right fields, that top users are sorted by the chosen window, and that reengagement candidates
 * need a score. Each test opens its own TestDatabase, fills the table with plain inserts instead
 * of upsert_user_spend_summary, and reads the rows back through the query functions. Some rows
 * belong to another namespace or have no account, to show that they are left out.
 */
#include "schema/database/mysql_queries/queries/user_spend_summaries/user_spend_summaries.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;

constexpr auto zentile = PaymentsNamespace::Zentile;

// Keeps the order of the rows, so that ElementsAre checks the sorting along with the selection.
template <class Row>
std::vector<std::string> names(const std::vector<Row>& rows) {
  std::vector<std::string> names;
  for (const Row& row : rows) names.push_back(row.username);
  return names;
}

TEST(UserSpendSummaries, EachColumnReachesItsField) {
  TestDatabase db;
  // Takes the integer columns, tinyint flags included, in table order. The numbers expected below
  // depend on this order, so adding or moving such a column changes them.
  auto columns = must(Transactor(db).fetch_all<std::string>(
      "SELECT column_name FROM information_schema.columns WHERE table_schema = DATABASE()"
      " AND table_name = 'user_spend_summaries' AND data_type LIKE '%int' ORDER BY ordinal_position"));
  std::vector<std::pair<std::string_view, mysql::Parameter>> values{{"payments_namespace", "zentile"},
                                                                    {"user_token", "user_ann"},
                                                                    {"maybe_subscription_interval", "month"},
                                                                    {"first_payment_at", "2026-01-01 10:00:00"},
                                                                    {"last_payment_at", "2026-01-02 10:00:00"}};
  // Each integer column after the first gets its own position as its value, so swapped columns
  // show up as wrong numbers: columns[7] holds 7, which must arrive in lifetime_refund_count.
  for (size_t i = 1; i < columns.size(); ++i) values.emplace_back(columns[i], i);
  db.insert("user_spend_summaries", values);

  auto summary = must(get_user_spend_summary(db, zentile, UserToken("user_ann")));
  ASSERT_TRUE(summary);
  EXPECT_EQ(summary->lifetime_gross_spend_usd_cents, 1);
  EXPECT_EQ(summary->lifetime_refund_count, 7);
  EXPECT_EQ(summary->first_spend_usd_cents, 8);
  EXPECT_EQ(summary->maybe_days_since_first_payment, 10);
  EXPECT_EQ(summary->maybe_days_since_last_payment, 11);
  EXPECT_EQ(summary->net_spend_7d_usd_cents, 12);
  EXPECT_EQ(summary->active_weeks_in_last_52, 27);
  EXPECT_EQ(summary->maybe_weeks_since_last_spend, 30);
  EXPECT_TRUE(summary->is_active_subscriber);
  EXPECT_EQ(summary->maybe_subscription_interval, "month");
  EXPECT_EQ(summary->maybe_reengagement_score, 32);
  EXPECT_EQ(*summary->maybe_last_payment_at - *summary->maybe_first_payment_at, std::chrono::days(1));
  EXPECT_FALSE(must(get_user_spend_summary(db, PaymentsNamespace::Murmela, UserToken("user_ann"))));
}

TEST(UserSpendSummaries, TopUsersAreOrderedByTheWindow) {
  TestDatabase db;
  const std::pair<const char*, const char*> windows[] = {{"7d", "net_spend_7d_usd_cents"},
                                                         {"14d", "net_spend_14d_usd_cents"},
                                                         {"30d", "net_spend_30d_usd_cents"},
                                                         {"60d", "net_spend_60d_usd_cents"},
                                                         {"90d", "net_spend_90d_usd_cents"},
                                                         {"1y", "net_spend_this_year_usd_cents"},
                                                         {"lifetime", "lifetime_net_spend_usd_cents"}};
  // Each user leads in just one column, with 100 cents, so the first place reveals which column
  // the query sorted by.
  for (const auto& [window, column] : windows) {
    std::string name = fmt::format("best_{}", window);
    make_user(db, {.username = name});
    db.insert("user_spend_summaries",
              {{"user_token", "user_" + name}, {"payments_namespace", "zentile"}, {column, 100}});
  }
  // Neither of these rows may show up in the results: user_gone has no account, and the other row
  // belongs to murmela. So seven users are expected below, not eight.
  db.insert("user_spend_summaries", {{"user_token", "user_gone"}, {"payments_namespace", "zentile"}});
  db.insert("user_spend_summaries", {{"user_token", "user_best_1y"}, {"payments_namespace", "murmela"}});

  for (const auto& [window, column] : windows) {
    auto users = must(list_top_users_by_net_spend(db, zentile, window, 10, 0));
    ASSERT_THAT(users, testing::SizeIs(7));
    EXPECT_EQ(users[0].username, fmt::format("best_{}", window));
    // The other six tie, and best_7d was inserted first, so it comes second unless it leads
    // itself. Then best_14d follows.
    EXPECT_EQ(users[1].username, window == std::string_view("7d") ? "best_14d" : "best_7d");  // the older row
  }
  // An unknown window falls back to the lifetime column.
  EXPECT_THAT(names(must(list_top_users_by_net_spend(db, zentile, "?", 1, 0))), ElementsAre("best_lifetime"));
}

TEST(UserSpendSummaries, CandidatesHaveAScore) {
  TestDatabase db;
  auto summary = [&](const std::string& name, std::optional<int> score, const char* payments_namespace = "zentile") {
    make_user(db, {.username = name});
    db.insert("user_spend_summaries", {{"user_token", "user_" + name},
                                       {"payments_namespace", payments_namespace},
                                       {"maybe_reengagement_score", score},
                                       {"days_since_last_payment", 40},
                                       {"weeks_since_last_spend", 5}});
  };
  // Neither a missing score nor a score of 0 makes a candidate, and "elsewhere" is in the other
  // namespace, though its 999 would win. "low" comes before "low_too" because it was inserted
  // first.
  summary("none", std::nullopt);
  summary("zero", 0);
  summary("low", 10);
  summary("high", 900);
  summary("low_too", 10);
  summary("elsewhere", 999, "murmela");
  auto candidates = must(list_reengagement_candidates(db, zentile, 10, 0));
  EXPECT_THAT(names(candidates), ElementsAre("high", "low", "low_too"));
  EXPECT_EQ(candidates[0].reengagement_score, 900);
  EXPECT_EQ(candidates[0].maybe_days_since_last_payment, 40);
  EXPECT_EQ(candidates[0].maybe_weeks_since_last_spend, 5);
  EXPECT_EQ(candidates[0].maybe_last_payment_at, std::nullopt);
  // With limit 1 and offset 1, "high" is skipped and "low" is the whole page.
  EXPECT_THAT(names(must(list_reengagement_candidates(db, zentile, 1, 1))), ElementsAre("low"));
}

}  // namespace
}  // namespace mysql_queries
