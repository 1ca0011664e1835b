#include <thread>

#include "service/web/lumora_web/testing/staff_test.h"

namespace {

using std::chrono::days, std::chrono::hours;

TEST_F(StaffTest, RanksSpendersWithinAWindow) {
  const std::pair<const char*, int> windows[] = {{"24h", 1},  {"7d", 7},   {"14d", 14},   {"30d", 30},
                                                 {"60d", 60}, {"90d", 90}, {"180d", 180}, {"365d", 365}};
  // Inserts a payment just inside each window, and one just outside.
  for (auto [window, length] : windows)
    for (auto margin : {hours(1), hours(-1)})
      server.db.insert("user_spend_events", {{"token", UserSpendEventToken::generate()},
                                             {"maybe_user_token", ann},
                                             {"payments_namespace", "murmela"},
                                             {"amount_usd_cents", 100},
                                             {"is_production", true},
                                             {"payment_occurred_at", DateTime(utc_now() - days(length) + margin)}});
  for (int payments = 1; auto [window, length] : windows) {
    auto report = get(fmt::format("moderation/top_spenders/list?window={}", window));
    EXPECT_EQ(value(report, "payment_count"), std::to_string(payments)) << window;
    payments += 2;
  }
  EXPECT_EQ(get("moderation/top_spenders/list"), one_line(R"(
      {"success":true,"window":"30d","spenders":[{"user_token":"user_ann","username":"ann","display_name":"Ms ann",
      "email_gravatar_hash":"hash_ann","gross_spend_usd_cents":700,"refund_usd_cents":0,"net_spend_usd_cents":700,
      "payment_count":7,"credits_granted":0}],"maybe_next_offset":null})"));
  EXPECT_EQ(get("moderation/top_spenders/list?window=1y"), "400");
}

TEST_F(StaffTest, PagesThroughTheSpendReportsOfANamespace) {
  auto& db = server.db;
  const std::string user = "CONCAT('user_', seq)", murmela = "'murmela'";
  db.insert_many("users", 201, {{"token", user}, {"username", user}, {"email_address", user}});
  db.insert_many("user_spend_events", 201,
                 {{"token", user},
                  {"maybe_user_token", user},
                  {"payments_namespace", murmela},
                  {"is_production", "TRUE"},
                  {"payment_occurred_at", "NOW()"}});
  db.insert_many("user_spend_summaries", 201,
                 {{"user_token", user}, {"payments_namespace", murmela}, {"maybe_reengagement_score", "seq"}});
  db.insert_many("user_daily_spends", 201,
                 {{"user_token", "'user_ann'"},
                  {"payments_namespace", murmela},
                  {"spend_date", "'2026-01-01' + INTERVAL seq DAY"}});
  const struct {
    const char *path, *key;
    size_t page_size;
    bool needs_namespace;
  } reports[] = {
      {"top_spenders/list", "username", 100, false},
      {"user_spend_events/list", "token", 200, false},
      {"user_daily_spends/user/user_ann", "spend_date", 200, true},
      {"user_spend_summaries/top_users_list", "username", 200, true},
      {"user_spend_summaries/reengagement_list", "username", 200, true},
  };
  for (const auto& report : reports) {
    SCOPED_TRACE(report.path);
    auto page = [&](const char* query) { return get(fmt::format("moderation/{}?{}", report.path, query)); };
    auto first = page("payments_namespace=murmela&offset=1"), last = page("payments_namespace=murmela&offset=200");
    EXPECT_THAT(values(first, report.key), SizeIs(report.page_size));
    EXPECT_EQ(value(first, "maybe_next_offset"), std::to_string(1 + report.page_size));
    EXPECT_THAT(values(last, report.key), SizeIs(1));
    EXPECT_EQ(value(last, "maybe_next_offset"), "null");
    const auto empty = EndsWith(R"([],"maybe_next_offset":null})");
    EXPECT_THAT(page("payments_namespace=murmela&offset=18446744073709551615"), empty);
    EXPECT_THAT(values(page(""), report.key), SizeIs(report.needs_namespace ? 0 : report.page_size));
    if (report.needs_namespace) EXPECT_EQ(page("payments_namespace=Murmela"), "400 invalid payments_namespace");
    else EXPECT_THAT(page("payments_namespace=Murmela"), empty);
  }
  EXPECT_EQ(get("moderation/user_daily_spends/user/user_ann?payments_namespace=murmela&limit=1"), one_line(R"(
      {"success":true,"user_token":"user_ann","records":[{"payments_namespace":"murmela","spend_date":"2026-07-21",
      "subscription_spend_usd_cents":0,"credits_spend_usd_cents":0,"gross_spend_usd_cents":0,"refund_usd_cents":0,
      "net_spend_usd_cents":0,"payment_count":0,"credits_granted":0,"created_at":T,"updated_at":T}],
      "maybe_next_offset":1})"));
}

TEST_F(StaffTest, ReadsSpendSummaries) {
  auto summary = [&](const UserToken& user, const char* column) {
    server.db.insert("user_spend_summaries", {{"user_token", user}, {"payments_namespace", "zentile"}, {column, 5}});
  };
  summary(ann, "net_spend_this_year_usd_cents");
  summary(ben, "lifetime_net_spend_usd_cents");
  auto of_all_time = get("moderation/user_spend_summaries/top_users_list");
  EXPECT_EQ(value(of_all_time, "window"), "lifetime");
  EXPECT_THAT(values(of_all_time, "username"), ElementsAre("ben", "ann"));
  EXPECT_THAT(values(get("moderation/user_spend_summaries/top_users_list?window=1y"), "username"),
              ElementsAre("ann", "ben"));

  const std::string of_ben = "moderation/user_spend_summaries/summary/user_ben";
  EXPECT_EQ(value(get(of_ben), "lifetime_net_spend_usd_cents"), "5");
  EXPECT_EQ(get(of_ben + "?payments_namespace=murmela"), R"({"success":true,"maybe_summary":null})");
  EXPECT_EQ(get(of_ben + "?payments_namespace="), "400 invalid payments_namespace");
}

TEST_F(StaffTest, CreatesOneWalletPerUserAndNamespace) {
  auto create = [&](const char* body) { return ask("POST", "moderation/wallet/create_for_user", as_mod, body); };
  EXPECT_EQ(create("{}"), "400 user_token is required");
  EXPECT_EQ(create(R"({"user_token":"user_nobody"})"), "400 User not found");
  std::array<std::string, 8> replies;
  {
    std::vector<std::jthread> moderators;
    for (auto& reply : replies) moderators.emplace_back([&] { reply = create(R"({"user_token":"user_ann"})"); });
  }
  EXPECT_THAT(replies, testing::Each(replies[0]));
  auto other = create(R"({"user_token":"user_ann","payments_namespace":"murmela"})");
  auto wallets = get("moderation/wallets/user/user_ann/list");
  EXPECT_THAT(values(wallets, "token"), ElementsAre(value(other, "wallet_token"), value(replies[0], "wallet_token")));
  EXPECT_THAT(values(wallets, "wallet_namespace"), ElementsAre("murmela", "zentile"));
}

TEST_F(StaffTest, GrantsCreditsAndFindsThemInTheLedger) {
  auto wallet = value(post("moderation/wallet/create_for_user", R"({"user_token":"user_ann"})"), "wallet_token");
  auto grant = [&](const std::string& to, int credits) {
    return post("moderation/wallet/" + to + "/add_banked_balance", fmt::format(R"({{"credits":{}}})", credits));
  };
  EXPECT_EQ(grant(wallet, 40), done);
  EXPECT_EQ(grant(wallet, 65'535), done);
  EXPECT_EQ(grant(wallet, 65'536), "400");
  EXPECT_EQ(grant("wallet_none", 1), "500");
  EXPECT_THAT(rows("COUNT(*)", "staff_audit_logs"), ElementsAre("2"));
  EXPECT_THAT(get("moderation/wallet/" + wallet),
              HasSubstr(R"("owner_user_token":"user_ann","banked_credits":65575,"monthly_credits":0,)"));

  auto ledger = get("moderation/wallet_ledger_entries/wallet/" + wallet + "/list");
  EXPECT_THAT(values(ledger, "entry_type"), ElementsAre("staff_add_banked", "staff_add_banked", "create"));
  EXPECT_THAT(get("moderation/wallet_ledger_entry/" + value(ledger, "token")), EndsWith(one_line(R"(
      "maybe_entity_ref":null,"credits_delta":65535,"banked_credits_before":40,"banked_credits_after":65575,
      "monthly_credits_before":0,"monthly_credits_after":0,"is_refunded":false,"maybe_linked_refund_ledger_token":null,
      "created_at":T}})")));
  EXPECT_EQ(get("moderation/wallet/wallet_none"), R"({"success":true,"maybe_wallet":null})");
  EXPECT_EQ(get("moderation/wallet_ledger_entry/wle_none"), R"({"success":true,"maybe_entry":null})");
}

TEST_F(StaffTest, GetsLinksToAUsersCustomersAtStripe) {
  server.db.insert("user_stripe_customer_links",
                   {{"user_token", ann}, {"payments_namespace", "zentile"}, {"stripe_customer_id", "cus_1"}});
  server.db.insert("user_subscriptions",
                   {{"user_token", ann}, {"subscription_namespace", "murmela"}, {"maybe_stripe_customer_id", "cus_1"}});
  EXPECT_EQ(get("moderation/user_stripe_data/user_ann/customer_ids"), one_line(R"(
      {"success":true,"customer_ids":[
      {"stripe_customer_id":"cus_1","payments_namespace":"zentile","source":"customer_link",
      "stripe_dashboard_url":"https://dashboard.stripe.com/acct_zentile/customers/cus_1"},
      {"stripe_customer_id":"cus_1","payments_namespace":"murmela","source":"subscription",
      "stripe_dashboard_url":"https://dashboard.stripe.com/acct_murmela/customers/cus_1"}]})"));
}

}  // namespace
