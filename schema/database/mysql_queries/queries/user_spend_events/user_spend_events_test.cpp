/*
 * Checks how payment events are stored, ranked and listed. The first test goes through
 * insert_user_spend_event, while the others insert rows directly to control single columns. Nearly
 * all payments share one timestamp, so the tie-breaking sort keys decide much of the expected
 * order.
 */
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Midnight on 1 March 2026. It serves both as the default payment time and as the start of the
// ranking window, which is inclusive.
constexpr DateTime day = std::chrono::sys_days(std::chrono::year(2026) / 3 / 1);

class UserSpendEventsTest : public testing::Test {
 protected:
  // Inserts a row directly, without insert_user_spend_event. The defaults describe a real zentile
  // payment at the start of the window, and a test overrides just the columns it is about.
  void payment(const char* user, int64_t cents, std::map<std::string_view, mysql::Parameter> columns = {}) {
    columns.insert({{"maybe_user_token", user},  // insert() keeps columns that are set already
                    {"amount_usd_cents", cents},
                    {"payments_namespace", "zentile"},
                    {"is_production", true},
                    {"payment_occurred_at", day}});
    db.insert("user_spend_events", {columns.begin(), columns.end()});
  }
  TestDatabase db;
};

// The credits value 4'000'000'000 is above the signed 32-bit maximum of 2'147'483'647 but fits
// uint32_t, so a signed column or conversion would fail here.
TEST_F(UserSpendEventsTest, PaymentReportedTwiceIsKeptOnce) {
  InsertUserSpendEvent event{
      .payments_namespace = PaymentsNamespace::Zentile,
      .maybe_user_token = UserToken("user_ann"),
      .event_type = PaymentEventType::CreditPackPurchase,
      .amount_usd_cents = 1000,
      .maybe_credits_granted = 4'000'000'000,
      .maybe_user_subscription_token = UserSubscriptionToken("subscription_1"),
      .maybe_wallet_ledger_entry_token = WalletLedgerEntryToken("wle_1"),
      .payment_source = PaymentSource::Stripe,
      .source_object_id = "pi_1",
      .maybe_stripe_customer_id = "cus_1",
      .maybe_stripe_invoice_id = "in_1",
      .maybe_stripe_payment_intent_id = "pi_1",
      .maybe_stripe_charge_id = "ch_1",
      .maybe_stripe_event_id = "evt_1",
      .is_production = true,
      .payment_occurred_at = day,
  };
  EXPECT_EQ(must(insert_user_spend_event(db, event)).rows_affected, 1);
  // The payment keeps its source and object id but has a new amount. Reading back 1000 below
  // proves that the second report did not overwrite the first.
  event.amount_usd_cents = 9;
  must(insert_user_spend_event(db, event));
  // A new object id makes this a different payment, so three inserts leave two rows.
  event.source_object_id = "pi_2";
  event.maybe_user_token.reset();
  must(insert_user_spend_event(db, event));

  auto events = must(list_user_spend_events_for_moderation(db, {}, 10, 0));
  ASSERT_THAT(events, SizeIs(2));
  // Both payments have the same time, so the row inserted later comes first.
  EXPECT_EQ(events[0].maybe_source_object_id, "pi_2");
  EXPECT_EQ(events[0].maybe_user_token, std::nullopt);
  const auto& first = events[1];
  EXPECT_EQ(first.payments_namespace, "zentile");
  EXPECT_EQ(first.maybe_user_token, UserToken("user_ann"));
  EXPECT_EQ(first.maybe_username, std::nullopt);  // there is no such user
  EXPECT_EQ(first.event_type, "credit_pack_purchase");
  EXPECT_EQ(first.amount_usd_cents, 1000);
  EXPECT_EQ(first.maybe_credits_granted, 4'000'000'000);
  EXPECT_EQ(first.payment_source, "stripe");
  EXPECT_EQ(first.maybe_stripe_customer_id, "cus_1");
  EXPECT_EQ(first.maybe_stripe_invoice_id, "in_1");
  EXPECT_EQ(first.maybe_stripe_payment_intent_id, "pi_1");
  EXPECT_EQ(first.maybe_stripe_charge_id, "ch_1");
  EXPECT_TRUE(first.is_production);
  EXPECT_EQ(first.payment_occurred_at, day);
  // UserSpendEventListItem lacks these three columns, so they are read directly. CONCAT returns
  // null if one part is null, so the single comparison covers all three.
  auto links = must(Transactor(db).fetch_all<std::string>(
      "SELECT CONCAT(maybe_user_subscription_token, maybe_wallet_ledger_entry_token, maybe_stripe_event_id)"
      " FROM user_spend_events WHERE source_object_id = 'pi_1'"));
  EXPECT_THAT(links, ElementsAre("subscription_1wle_1evt_1"));
}

TEST_F(UserSpendEventsTest, SpendersAreRankedByNetSpend) {
  for (auto name : {"ann", "ben", "cem"}) make_user(db, {.username = name});
  // Ann's net is 1000 + 500 - 1000 = 500, which puts her last although her gross spend of 1500 is
  // the highest.
  payment("user_ann", 1000, {{"maybe_credits_granted", 7}});
  payment("user_ann", 500);
  payment("user_ann", -1000);
  // Cem's payment goes in before ben's, so insertion order alone would give the wrong ranking for
  // their tie.
  payment("user_cem", 700);
  payment("user_ben", 700, {{"payments_namespace", "murmela"}});
  // These payments don't count:
  payment("user_cem", 9000, {{"is_production", false}});
  // One second before the window starts.
  payment("user_cem", 9000, {{"payment_occurred_at", day - std::chrono::seconds(1)}});
  // Has a token but no users row, so the join drops it.
  payment("user_gone", 9000);
  // Inserted without the helper, which would fill in a user token.
  db.insert("user_spend_events", {{"amount_usd_cents", 9000}, {"is_production", true}, {"payment_occurred_at", day}});

  auto spenders = must(list_top_spenders_for_window(db, day, {}, 10, 0));
  ASSERT_THAT(spenders, SizeIs(3));
  EXPECT_EQ(spenders[0].user_token.text, "user_ben");  // both have 700, so the smaller token comes first
  EXPECT_EQ(spenders[1].username, "cem");
  // Cem's counted payment sets no credits, so the sum falls back to 0.
  EXPECT_EQ(spenders[1].credits_granted, 0);
  EXPECT_EQ(spenders[2].display_name, "Ms ann");
  EXPECT_EQ(spenders[2].email_gravatar_hash, "hash_ann");
  EXPECT_EQ(spenders[2].gross_spend_usd_cents, 1500);
  EXPECT_EQ(spenders[2].refund_usd_cents, 1000);
  EXPECT_EQ(spenders[2].net_spend_usd_cents, 500);
  EXPECT_EQ(spenders[2].payment_count, 2);
  EXPECT_EQ(spenders[2].credits_granted, 7);

  // Ben made the one payment in this namespace.
  EXPECT_THAT(must(list_top_spenders_for_window(db, day, "murmela", 10, 0)), SizeIs(1));
  // Skips ben and returns the second of the two tied users. This relies on the token as
  // tie-breaker.
  auto second_page = must(list_top_spenders_for_window(db, day, {}, 1, 1));
  ASSERT_THAT(second_page, SizeIs(1));
  EXPECT_EQ(second_page[0].username, "cem");
}

TEST_F(UserSpendEventsTest, EventsAreListedNewestPaymentFirst) {
  make_user(db, {.username = "ann"});
  payment("user_ann", 1);
  payment("user_ann", 2);
  payment("user_ann", 3, {{"payment_occurred_at", day + std::chrono::hours(1)}, {"is_production", false}});
  payment("user_ann", 4, {{"payments_namespace", "murmela"}});
  // The amounts 1 to 4 follow insertion order and serve as labels for the payments.
  auto amounts = [&](std::optional<std::string_view> maybe_namespace, int64_t limit, int64_t offset) {
    std::vector<int64_t> amounts;
    for (const auto& event : must(list_user_spend_events_for_moderation(db, maybe_namespace, limit, offset)))
      amounts.push_back(event.amount_usd_cents);
    return amounts;
  };
  // Payment 3 is an hour newer and is listed although it is a test payment. The others share a
  // time, so the latest insert comes first.
  EXPECT_THAT(amounts({}, 10, 0), ElementsAre(3, 4, 2, 1));
  // The zentile list is 3, 2, 1, and the offset skips 3.
  EXPECT_THAT(amounts("zentile", 2, 1), ElementsAre(2, 1));
  EXPECT_THAT(amounts("elsewhere", 10, 0), IsEmpty());
  auto newest = must(list_user_spend_events_for_moderation(db, {}, 1, 0));
  EXPECT_EQ(newest[0].maybe_username, "ann");
  EXPECT_EQ(newest[0].maybe_display_name, "Ms ann");
  EXPECT_EQ(newest[0].maybe_email_gravatar_hash, "hash_ann");
}

}  // namespace
}  // namespace mysql_queries
