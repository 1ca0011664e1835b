/*
 * Delivers signed Stripe events to the server and checks what they leave in the database. A fake
 * Stripe answers what the server asks while it handles an event. The tests cover packs, whose
 * credits are banked, and plans, whose monthly credits are replaced by a payment, with repeated,
 * reordered, simultaneous and failing deliveries. Some of them hold a database lock or start many
 * threads to force events to overlap.
 */
#include <latch>

#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "service/plugins/billing_zentile/billing_action_fulfillment/billing_actions.h"
#include "service/web/lumora_web/state/stripe_accounts.h"
#include "service/web/lumora_web/testing/billing_test.h"
#include "tests/testing/lock_waits.h"

namespace {

constexpr auto zentile = PaymentsNamespace::Zentile;

// The answers that the constructor registers read `sessions`, `bought` and `at_stripe` when a
// request arrives, so a test changes the next answer by assigning these fields. The helpers that
// deliver an event return the status, followed by the body if the event was refused.
class ZentileWebhook : public BillingTest {
 protected:
  ZentileWebhook() {
    stripe.answer("GET", "/v1/checkout/sessions", [this](auto&) { return http::Response{.body = sessions}; });
    stripe.answer("GET", "/v1/checkout/sessions/cs_1/line_items", [this](auto&) {
      // Three units of a product with 2500 credits make the 7500 credits that the tests expect of
      // a pack.
      return http::Response{
          .body = fmt::format(R"({{"data":[{{"quantity":3,"price":{{"id":"p","product":"{}"}}}}]}})", bought)};
    });
    stripe.answer("GET", "/v1/subscriptions/sub_1", [this](auto&) { return http::Response{.body = at_stripe.json()}; });
  }

  std::string report(std::string_view id, std::string_view type, std::string_view object) {
    return deliver(zentile, stripe.delivery(zentile, id, type, object));
  }
  // The number goes into several IDs: "1" gives evt_1, pi_1, cus_1 and ch_1. A second call with
  // the same number is therefore a repeated delivery, unless `event` was changed in between.
  std::string pay_pack(std::string_view id, std::string_view metadata = R"({"user_token":"user_ann"})") {
    return report(fmt::format("{}_{}", event, id), "payment_intent.succeeded",
                  fmt::format(R"({{"object":"payment_intent","id":"pi_{0}","status":"succeeded","livemode":true,)"
                              R"("amount_received":7000,"created":1769904000,"customer":"cus_{0}",)"
                              R"("latest_charge":"ch_{0}","metadata":{1}}})",
                              id, metadata));
  }
  // The customer is cus_1 whatever the number is. The time 1769904000 is 2026-02-01 00:00:00 UTC,
  // which the spend events show as the time of the payment. `where` names the subscription, by
  // default in the nested form.
  std::string pay_invoice(std::string_view id, std::string_view reason,
                          std::string_view where = R"("parent":{"subscription_details":{"subscription":"sub_1"}})") {
    return report(fmt::format("{}_{}", event, id), "invoice.paid",
                  fmt::format(R"({{"object":"invoice","id":"in_{}","status":"paid","billing_reason":"{}",)"
                              R"("amount_paid":3500,"created":1769904000,"customer":"cus_1","metadata":null,)"
                              R"("customer_email":" Buyer@Example.com ",{}}})",
                              id, reason, where));
  }
  // Takes the whole event ID, unlike the payment helpers, which put `event` before their number.
  std::string change(std::string_view id, std::string_view how, const TestSubscription& subscription) {
    return report(id, fmt::format("customer.subscription.{}", how), subscription.json());
  }

  // Makes all deliveries at the same moment, each on its own thread.
  static void at_once(int count, const std::function<std::string(int)>& delivery) {
    // Declared before the threads, so that it is destroyed after them. The threads are joined when
    // the vector is destroyed, and until then they may use the latch and `delivery`.
    std::latch start(count);
    std::vector<std::jthread> threads;
    for (int i = 0; i < count; ++i)
      threads.emplace_back([&, i] {
        start.arrive_and_wait();
        EXPECT_EQ(delivery(i), "200");
      });
  }

  // Does what the server does every ten minutes.
  void refill() { refill_yearly_plans(server.db.pool(), server.state->stripe->zentile.catalogue); }

  auto wallets() const {
    return rows("wallets", "owner_user_token, wallet_namespace, monthly_credits, banked_credits");
  }
  // A NULL column leaves no word in the text of a row, here and in the other queries. "create 0"
  // is therefore an entry without a reference.
  auto ledger() const { return rows("wallet_ledger_entries", "entry_type, maybe_entity_ref, credits_delta"); }
  auto spends() const {
    // Only the beginning of the ledger entry's token is compared. It shows that the row refers to
    // an entry, without the test having to know the token.
    return rows("user_spend_events",
                "maybe_user_token, event_type, amount_usd_cents, maybe_credits_granted, source_object_id,"
                " maybe_stripe_customer_id, maybe_stripe_charge_id, maybe_stripe_event_id, is_production,"
                " payment_occurred_at, LEFT(maybe_wallet_ledger_entry_token, 4)");
  }
  auto subscriptions() const {
    return rows("user_subscriptions",
                "subscription_product_slug, maybe_stripe_subscription_status, maybe_stripe_invoice_is_paid,"
                " DATE(subscription_expires_at)");
  }

  std::string sessions = R"({"data":[{"id":"cs_1","invoice":null}]})", bought = "prod_test_2500";
  // What Stripe says about sub_1 if the server asks. It is independent of the object inside an
  // event, so a test can let the two disagree.
  TestSubscription at_stripe;
  std::string event = "evt";  // the beginning of the event IDs of payments
};

TEST_F(ZentileWebhook, APackAddsItsCreditsOnce) {
  EXPECT_EQ(pay_pack("1"), "200");
  EXPECT_EQ(stripe.requests()[0].query, "payment_intent=pi_1&limit=1");
  EXPECT_EQ(pay_pack("1"), "200");
  // These are the requests for the session and for its line items, both made by the first
  // delivery. The repeated one asked Stripe nothing.
  EXPECT_EQ(stripe.requests().size(), 2u);
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 0 7500"));
  EXPECT_THAT(ledger(), ElementsAre("create 0", "credit_banked pi_1 7500"));
  EXPECT_THAT(spends(),
              ElementsAre("user_ann credit_pack_purchase 7000 7500 pi_1 cus_1 ch_1 evt_1 1 2026-02-01 00:00:00 wle_"));
  EXPECT_THAT(event_log(), ElementsAre("payment_intent.succeeded user_ann pi_1 cus_1 0 1"));

  // Another payment adds another 7500 credits to the banked ones. Its customer cus_2 does not
  // replace the link to cus_1.
  EXPECT_EQ(pay_pack("2"), "200");
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 0 15000"));
  EXPECT_THAT(rows("user_stripe_customer_links", "user_token, stripe_customer_id"), ElementsAre("user_ann cus_1"));
}

TEST_F(ZentileWebhook, SimultaneousDeliveriesAddTheCreditsOfEachPaymentOnce) {
  // Stripe responds to none of them until all have looked into the event log for the first time.
  constexpr int deliveries = 8;
  std::atomic<int> asking = 0;
  stripe.answer("GET", "/v1/checkout/sessions/cs_slow/line_items", [&](auto&) {
    ++asking;
    // Holds each response back until eight requests are here, so that no delivery can finish
    // before the others have come this far.
    eventually([&] { return asking >= deliveries; });
    return http::Response{.body = R"({"data":[{"price":{"id":"p","product":"prod_test_1000"}}]})"};
  });
  sessions = R"({"data":[{"id":"cs_slow"}]})";
  at_once(deliveries, [&](int i) { return pay_pack(i % 2 ? "1" : "2"); });
  EXPECT_EQ(asking, deliveries);
  // Four deliveries carry evt_1 and four evt_2. The line item names no quantity and counts as one
  // unit of 1000 credits, so two payments make 2000. The three ledger entries are the creation of
  // the wallet and one for each payment.
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 0 2000"));
  EXPECT_EQ(ledger().size(), 3u);
}

TEST_F(ZentileWebhook, APaymentCountsOnceEvenIfStripeSendsSeveralEvents) {
  const std::function<std::string()> payments[] = {[&] { return pay_pack("1"); },
                                                   [&] { return pay_invoice("2", "subscription_create"); },
                                                   [&] { return pay_invoice("3", "subscription_cycle"); }};
  for (const auto& pay : payments) {
    event = "evt";
    EXPECT_EQ(pay(), "200");
    // Changes the balances between the two events, because a plan's credits that were set to 3750
    // a second time would go unnoticed otherwise. The second event has another ID, such as twin_1
    // after evt_1, but names the same payment, so the event ID alone can't reveal the repetition.
    execute("UPDATE wallets SET monthly_credits = 100, banked_credits = 50");
    event = "twin";
    EXPECT_EQ(pay(), "200");
    EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 100 50"));
  }
  // The additional entry is the creation of the wallet.
  EXPECT_EQ(ledger().size(), 1 + std::size(payments));
  EXPECT_EQ(spends().size(), std::size(payments));

  // Eight events with different IDs compete for a payment that has not been credited yet. One of
  // them may add its 7500 credits to the 50 banked ones.
  at_once(8, [&](int i) {
    return report(
        fmt::format("evt_twin_{}", i), "payment_intent.succeeded",
        R"({"object":"payment_intent","id":"pi_4","status":"succeeded","metadata":{"user_token":"user_ann"}})");
  });
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 100 7550"));
}

TEST_F(ZentileWebhook, APaymentThatAnotherServerIsCreditingCountsOnce) {
  auto wallet = make_wallet(server.db, ann, 50);
  // This open transaction plays the other server. It has credited pi_1, but the delivery can't see
  // that before the commit.
  auto other_server = must(server.db.pool().begin());
  must(mysql_queries::add_durable_banked_balance_to_wallet(other_server, wallet, 7500, "pi_1"));
  {
    std::jthread delivery([&] { EXPECT_EQ(pay_pack("1"), "200"); });
    // Without this, the commit might come before the delivery has reached the lock, and the two
    // would not overlap. The thread is joined at the end of the block, so the wallet is read after
    // the delivery has finished.
    wait_for_blocked_statement(server.db);
    must(other_server.commit());
  }
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 0 7550"));
}

TEST_F(ZentileWebhook, ASecondPlanRemovesNoCreditsOfTheFirst) {
  constexpr auto first = R"("subscription":"sub_1")", second = R"("subscription":"sub_2")";
  stripe.answer("GET", "/v1/subscriptions/sub_2", [](auto&) {
    return http::Response{.body = TestSubscription{.product = "prod_test_basic", .number = 2}.json()};
  });
  auto pay = [&](std::string_view id, std::string_view subscription) {
    EXPECT_EQ(pay_invoice(id, "subscription_cycle", subscription), "200");
    return wallets().front();
  };
  EXPECT_EQ(pay("1", first), "user_ann zentile 3750 0");
  // The second plan grants 1000 credits, fewer than the 3750 that the first one has left, so the
  // balance stays.
  EXPECT_EQ(pay("2", second), "user_ann zentile 3750 0");
  execute("UPDATE wallets SET monthly_credits = 100");
  // The payment raises the balance from 100 to 1000, not to 1100, because monthly credits are
  // replaced and not added up.
  EXPECT_EQ(pay("3", second), "user_ann zentile 1000 0");
  EXPECT_EQ(pay("4", first), "user_ann zentile 3750 0");

  // Once the first plan has ended, its credits are no longer kept: the next payment for the second
  // plan lowers 3750 to 1000.
  EXPECT_EQ(change("evt_end", "deleted", {.status = "canceled"}), "200");
  EXPECT_EQ(pay("5", second), "user_ann zentile 1000 0");
}

TEST_F(ZentileWebhook, AFailureStoresNothingAndTheNextDeliveryCounts) {
  // Without this table, the link between user and customer can't be stored, so the handling fails
  // although the payment itself is fine.
  execute("RENAME TABLE user_stripe_customer_links TO out_of_reach");
  auto failed = pay_pack("1");
  execute("RENAME TABLE out_of_reach TO user_stripe_customer_links");
  EXPECT_THAT(failed, StartsWith(R"(500 {"ServerError":")"));
  EXPECT_THAT(wallets(), IsEmpty());
  EXPECT_THAT(spends(), IsEmpty());
  // The event must not stay in the log. Otherwise, the next delivery of evt_1 would look like a
  // repetition, and the pack would never be credited.
  EXPECT_THAT(event_log(), IsEmpty());

  EXPECT_EQ(pay_pack("1"), "200");
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 0 7500"));
}

TEST_F(ZentileWebhook, OtherPaymentsAddNoCredits) {
  // An unknown product is an error, while a known one that is a plan is accepted without credits,
  // as those come with its invoice.
  bought = "prod_live_2500";
  EXPECT_EQ(pay_pack("1"), R"(500 {"ServerError":"unknown product"})");
  bought = "prod_test_pro";
  EXPECT_EQ(pay_pack("2"), "200");
  bought = "prod_test_2500";
  sessions = R"({"data":[]})";
  EXPECT_EQ(pay_pack("3"), R"(500 {"ServerError":"error looking up purchase"})");
  // A session with an invoice belongs to a plan, so it adds no credits here. Number 3 can be used
  // again, because its failed delivery was not logged.
  sessions = R"({"data":[{"id":"cs_1","invoice":"in_1"}]})";
  EXPECT_EQ(pay_pack("3"), "200");

  EXPECT_EQ(pay_invoice("5", "manual", R"("parent":null)"), "200");
  // Number 6 is refused three times: for a pack as the product of a subscription, for metadata
  // without a user, and for a subscription that the fake Stripe doesn't know in this test.
  at_stripe = {.product = "prod_test_1000"};
  EXPECT_EQ(pay_invoice("6", "subscription_cycle"), R"(400 {"BadRequest":"wrong product type"})");
  at_stripe = {.metadata = "{}"};
  EXPECT_EQ(pay_invoice("6", "subscription_cycle"), R"(400 {"BadRequest":"no user token in subscription metadata"})");
  EXPECT_THAT(pay_invoice("6", "subscription_cycle", R"("subscription":"sub_2")"), StartsWith("500"));
  EXPECT_THAT(wallets(), IsEmpty());
  // The log has only the accepted deliveries: payments 2 and 3 and invoice 5.
  EXPECT_EQ(event_log().size(), 3u);
}

TEST_F(ZentileWebhook, APaymentWithoutAUserIsRejectedOnlyIfItIsForAPack) {
  // Without a user, the sessions found for the payment decide whether it was for a pack. An empty
  // list is accepted here, but it is an error in OtherPaymentsAddNoCredits, where the payment
  // names a user.
  const std::pair<std::string, std::string> cases[] = {
      {R"([{"id":"cs_1","invoice":"in_1"}])", "200"},  // the first payment of a plan
      {"[]", "200"},                                   // a renewal
      {R"([{"id":"cs_1","invoice":null}])", R"(400 {"BadRequest":"no user token in payment_intent.success"})"},
      {"unreadable", R"(500 {"ServerError":"error looking up purchase"})"},
  };
  for (int number = 0; const auto& [found, answer] : cases) {
    sessions = fmt::format(R"({{"data":{}}})", found);
    EXPECT_EQ(pay_pack(std::to_string(++number), "{}"), answer) << found;
  }
  // Payments 3 and 4 were refused and left no entry.
  EXPECT_THAT(event_log(),
              ElementsAre("payment_intent.succeeded pi_1 cus_1 0 1", "payment_intent.succeeded pi_2 cus_2 0 1"));
  EXPECT_THAT(wallets(), IsEmpty());
}

TEST_F(ZentileWebhook, APaymentAddsTheCreditsOfThePlanThatItPaidFor) {
  // Builds an invoice line in the newer form, which has the product under "pricing". `is_rest`
  // marks it as a proration, which settles a change of plan and must not decide which plan was
  // paid for.
  auto line = [](std::string_view product, bool is_rest = false) {
    return fmt::format(R"({{"period":{{"start":1,"end":9}},"pricing":{{"price_details":{{"product":"{}"}}}},)"
                       R"("parent":{{"subscription_item_details":{{"proration":{}}}}}}})",
                       product, is_rest);
  };
  // Returns the monthly credits after the payment, and those that it granted.
  auto pay = [&](std::string_view lines) {
    execute("UPDATE wallets SET monthly_credits = 5000");
    // Each call adds one spend event, so the number of rows serves as a new invoice number.
    auto id = std::to_string(spends().size());
    auto invoice = fmt::format(R"("subscription":"sub_1","lines":{{"data":[{}]}})", lines);
    EXPECT_EQ(pay_invoice(id, "subscription_cycle", invoice), "200");
    return rows("wallets", "monthly_credits").at(0) + " " + rows("user_spend_events", "maybe_credits_granted").back();
  };
  // pay() can only set the balance to 5000 if there is a wallet, so the first payment needs one,
  // too.
  make_wallet(server.db, ann, 0);
  // The subscription itself is for the pro plan with 3750 credits. A payment for basic grants 1000
  // but leaves the 5000 in the wallet, one for max raises them to 6600, and one for pro sets them
  // to 3750. In the last case neither product is a plan, so the subscription's own product counts.
  const std::pair<std::string, std::string> cases[] = {
      {line("prod_test_basic"), "5000 1000"},
      {R"({"price":{"id":"price_1","product":"prod_test_basic"}})", "5000 1000"},  // in an older API version
      {line("prod_test_max"), "6600 6600"},
      {line("prod_test_basic", true) + "," + line("prod_test_pro"), "3750 3750"},
      {line("prod_test_1000") + "," + line("prod_other"), "3750 3750"},
  };
  for (const auto& [lines, credits] : cases) EXPECT_EQ(pay(lines), credits) << lines;
  EXPECT_THAT(rows("user_subscriptions", "subscription_product_slug"), ElementsAre("zentile_pro"));

  // When the server asks Stripe about the payment, the response is from before the upgrade.
  at_stripe = {.product = "prod_test_basic"};
  // This date makes the stored row newer than the event, so the outdated response can't replace
  // the pro plan in it. The payment for basic therefore leaves the 5000 credits again.
  execute("UPDATE user_subscriptions SET maybe_stripe_event_created_at = '2100-01-01'");
  EXPECT_EQ(pay(line("prod_test_basic")), "5000 1000");
}

TEST_F(ZentileWebhook, APaidYearAddsItsCreditsOnceInAnyOrderOfEvents) {
  // The monthly period began 28 days before 2026-02-01, on 2026-01-04.
  constexpr int64_t month = 28 * 86400;
  const TestSubscription monthly{.period_start = at_stripe.period_start - month}, yearly{.interval = "year"};
  const std::function<std::string()> deliveries[] = {
      [&] { return change("evt_before", "updated", monthly); },
      [&] { return change("evt_year", "updated", yearly); },
      [&] {
        // The reason subscription_update can also mean a change within a period. Here the second
        // line shows that a new period was paid for: it is no proration and lasts 31,536,000
        // seconds, which is 365 days.
        return pay_invoice("year", "subscription_update", R"("subscription":"sub_1","lines":{"data":[
            {"proration":true,"period":{"start":1769904000,"end":1772323200}},
            {"proration":false,"period":{"start":1769904000,"end":1801440000}}]})");
      },
  };
  at_stripe = yearly;
  // This must begin sorted, because next_permutation() reports the end when it returns to the
  // sorted order. That way, the loop runs through all six orders.
  std::vector<int> order{0, 1, 2};
  do {
    for (auto table :
         {"user_subscriptions", "wallets", "wallet_ledger_entries", "user_spend_events", "stripe_webhook_event_logs"})
      execute(fmt::format("DELETE FROM {}", table));
    // The payment must replace the 7 monthly credits and keep the 50 banked ones, which results in
    // 3750 and 50 although each event arrives twice.
    make_wallet(server.db, ann, 50, {{"monthly_credits", 7}});
    for (int i : order)
      for (int time = 0; time < 2; ++time) EXPECT_EQ(deliveries[i](), "200");
    SCOPED_TRACE(fmt::format("{}", fmt::join(order, ",")));
    EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 3750 50"));
    EXPECT_THAT(spends(), ElementsAre("user_ann subscription_renewal 3500 3750 in_year cus_1 evt_year 1"
                                      " 2026-02-01 00:00:00 wle_"));
    EXPECT_THAT(rows("user_subscriptions", "maybe_stripe_recurring_interval, DATE(current_billing_period_start_at)"),
                ElementsAre("year 2026-02-01"));
  } while (std::ranges::next_permutation(order).found);
}

TEST_F(ZentileWebhook, APaidYearAddsItsCreditsEveryMonth) {
  constexpr int64_t day = 86400;
  // These users also have yearly plans. The first one's is no longer sold.
  const std::pair<UserToken, std::string_view> others[] = {
      {make_user(server.db, {.username = "adam"}), "zentile_retired"}, {ben, "zentile_basic"}};
  for (const auto& [user, plan] : others)
    subscribe(zentile, {{"token", "subscription_of_" + user.text},
                        {"user_token", user},
                        {"subscription_product_slug", plan},
                        {"maybe_stripe_subscription_id", "sub_of_" + user.text},
                        {"maybe_stripe_recurring_interval", "year"},
                        {"maybe_stripe_invoice_is_paid", true},
                        {"current_billing_period_start_at", utc_now() - std::chrono::days(40)}});
  // After 40 days the second month of the year has begun, but the third has not, so one refill is
  // due.
  at_stripe = {.period_start = utc_now().time_since_epoch().count() - 40 * day, .interval = "year"};
  EXPECT_EQ(pay_invoice("1", "subscription_create"), "200");
  execute("UPDATE wallets SET monthly_credits = 100, banked_credits = 50");
  // Eight refills compete for the same month, but each user may get its credits only once.
  at_once(8, [&](int) {
    refill();
    return "200";
  });
  // The second user had no wallet, so the refill has created one. The user whose plan is no longer
  // sold gets neither a wallet nor credits.
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 3750 50", "user_ben zentile 1000 0"));
  EXPECT_THAT(ledger(), testing::UnorderedElementsAre("create 0", "credit_monthly in_1 3750", "create 0",
                                                      StartsWith("credit_monthly sub_1 "),
                                                      StartsWith("credit_monthly sub_of_user_ben ")));

  // The month has already been credited, so spent credits are not filled up again before the next
  // one.
  execute("UPDATE wallets SET monthly_credits = 100");
  refill();
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 100 50", "user_ben zentile 100 0"));
  // A refill is no payment, so the invoice remains the only spend event.
  EXPECT_EQ(spends().size(), 1u);
}

TEST_F(ZentileWebhook, AnUnpaidYearAddsNoCredits) {
  constexpr int64_t day = 86400;
  const int64_t renewal = utc_now().time_since_epoch().count() - 40 * day;
  // The first year ended 40 days ago. The update below begins the next one without a payment, so
  // the refill must add nothing although a month of it is over.
  at_stripe = {.period_start = renewal - 365 * day, .interval = "year", .period_end = renewal};
  EXPECT_EQ(pay_invoice("1", "subscription_create"), "200");
  at_stripe = {.period_start = renewal, .interval = "year"};
  EXPECT_EQ(change("evt_renewal", "updated", at_stripe), "200");
  refill();
  EXPECT_THAT(ledger(), ElementsAre("create 0", "credit_monthly in_1 3750"));

  EXPECT_EQ(pay_invoice("2", "subscription_cycle"), "200");
  // This update describes the same period as the payment, but arrives after it. It must not make
  // the year count as unpaid, or the refill below would add nothing.
  EXPECT_EQ(change("evt_late", "updated", at_stripe), "200");
  refill();
  // The ledger records the credits granted, not the change of the balance, which was already 3750
  // before in_2.
  EXPECT_THAT(ledger(), ElementsAre("create 0", "credit_monthly in_1 3750", "credit_monthly in_2 3750",
                                    StartsWith("credit_monthly sub_1 ")));
}

TEST_F(ZentileWebhook, AnUpgradeKeepsItsCreditsIfAMonthOfTheOldPlanBeginsMeanwhile) {
  at_stripe = {.product = "prod_test_basic", .interval = "year"};
  EXPECT_EQ(pay_invoice("1", "subscription_create"), "200");
  // Makes a second month of the basic plan due, so that the refill has something to do.
  execute("UPDATE user_subscriptions SET current_billing_period_start_at = NOW() - INTERVAL 40 DAY");
  // This open transaction plays the upgrade: it sets more credits and begins a new period. Until
  // the commit, the refill still sees the period that began 40 days ago.
  auto upgrade = must(server.db.pool().begin());
  must(Transactor(upgrade).execute("UPDATE wallets SET monthly_credits = 6600"));
  must(Transactor(upgrade).execute("UPDATE user_subscriptions SET current_billing_period_start_at = NOW()"));
  {
    std::jthread refilling([&] { refill(); });
    // The refill must already be waiting for the lock when the upgrade is committed. After the
    // wait it has to go by the new period, in which no second month is due, and not by what it
    // read before.
    wait_for_blocked_statement(server.db);
    must(upgrade.commit());
  }
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 6600 0"));
}

TEST_F(ZentileWebhook, APlanChangeWithinAPeriodAddsNoCreditsUntilTheRenewal) {
  // The first two are prorations in the two forms of an invoice line. `other_thing` is no
  // proration, but its period from 1 to 1 has no length, so it doesn't pay for a period of the
  // plan. `period`, from 1 to 9, does.
  const std::string rest = R"({"proration":true,"period":{"start":1,"end":9}})",
                    newer_rest = R"({"parent":{"subscription_item_details":{"proration":true}}})",
                    other_thing = R"({"proration":false,"period":{"start":1,"end":1}})",
                    period =
                        R"({"parent":{"subscription_item_details":{"proration":false}},"period":{"start":1,"end":9}})";
  // In the last two cases the invoice has more lines than it lists. Then the start of the
  // subscription's period decides: three days before the invoice means a change of plan, the same
  // time means a renewal.
  struct {
    std::string lines;
    bool has_more;
    int days_since_period_began;
    int64_t cents;
    bool is_renewal;
  } cases[] = {
      {rest + "," + rest, false, 0, 3500, false},
      {newer_rest + "," + other_thing, false, 0, 3500, false},
      {newer_rest + "," + period, false, 0, 3500, true},
      {newer_rest + "," + period, false, 0, 0, false},  // paid with a credit from an earlier change
      {rest, true, 3, 3500, false},
      {rest, true, 0, 3500, true},
  };
  int number = 0;
  for (const auto& c : cases) {
    auto id = std::to_string(++number);
    at_stripe.period_start = 1769904000 - c.days_since_period_began * 86400;
    EXPECT_EQ(report("evt_" + id, "invoice.paid",
                     fmt::format(R"({{"object":"invoice","id":"in_{}","status":"paid","subscription":"sub_1",
                                     "billing_reason":"subscription_update","created":1769904000,"amount_paid":{},
                                     "lines":{{"data":[{}],"has_more":{}}}}})",
                                 id, c.cents, c.lines, c.has_more)),
              "200");
    // `is_renewal` counts as 1 or 0 here, which is the expected number of rows. The table is
    // emptied after each case for this reason.
    EXPECT_EQ(spends().size(), c.is_renewal) << c.lines;
    execute("DELETE FROM user_spend_events");
  }
}

TEST_F(ZentileWebhook, APaidInvoiceReplacesTheMonthlyCreditsUntilThePlanIsCanceled) {
  EXPECT_EQ(pay_invoice("1", "subscription_create"), "200");
  EXPECT_THAT(subscriptions(), ElementsAre("zentile_pro active 1 2100-03-01"));
  // The invoice carries another address, but the user already has a real one, which stays.
  EXPECT_THAT(rows("users", "email_address"), ElementsAre("ann@example.com", "ben@example.com"));
  execute("UPDATE wallets SET monthly_credits = 100, banked_credits = 50");
  EXPECT_EQ(pay_invoice("1", "subscription_create"), "200");
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 100 50"));

  // From now on Stripe responds in the older form, and the invoice names the subscription
  // directly. The 100 monthly credits left are replaced by 6600, while the 50 banked ones stay.
  at_stripe = {.product = "prod_test_max", .is_older_version = true};
  EXPECT_EQ(pay_invoice("2", "subscription_cycle", R"("subscription":"sub_1")"), "200");
  EXPECT_THAT(wallets(), ElementsAre("user_ann zentile 6600 50"));

  // After this the plan is over: the payment in_3 is accepted without credits, and the late update
  // does not make the row active again.
  EXPECT_EQ(change("evt_end", "deleted", {.status = "canceled", .more = R"("canceled_at":1740787200,)"}), "200");
  EXPECT_EQ(pay_invoice("3", "subscription_cycle"), "200");
  EXPECT_EQ(change("evt_late", "updated", {}), "200");
  // The row says pro and not max, because the deletion describes the subscription with the default
  // product of TestSubscription.
  EXPECT_THAT(subscriptions(), ElementsAre("zentile_pro canceled 1 2024-02-25"));
  EXPECT_THAT(ledger(), ElementsAre("create 0", "credit_monthly in_1 3750", "credit_monthly in_2 6600"));
  EXPECT_THAT(spends(),
              ElementsAre("user_ann subscription_initial 3500 3750 in_1 cus_1 evt_1 1 2026-02-01 00:00:00 wle_",
                          "user_ann subscription_renewal 3500 6600 in_2 cus_1 evt_2 1 2026-02-01 00:00:00 wle_"));
}

TEST_F(ZentileWebhook, TheRowOfASubscriptionFollowsStripe) {
  EXPECT_EQ(change("evt_1", "created", {.status = "incomplete"}), "200");
  EXPECT_THAT(subscriptions(), ElementsAre("zentile_pro incomplete 2026-02-01"));
  EXPECT_EQ(change("evt_2", "updated", {}), "200");
  // Both events report the status incomplete after the plan has become active, one as a repetition
  // and one with a new ID. Neither may set the plan back.
  EXPECT_EQ(change("evt_1", "created", {.status = "incomplete"}), "200");
  EXPECT_EQ(change("evt_3", "updated", {.status = "incomplete"}), "200");
  EXPECT_THAT(subscriptions(), ElementsAre("zentile_pro active 2100-03-03"));
  EXPECT_EQ(change("evt_failed_payment", "updated", {.status = "past_due"}), "200");
  EXPECT_THAT(subscriptions(), ElementsAre("zentile_pro past_due 2100-03-03"));
  // A plan that is going to renew expires on 2100-03-03, two days later than one that ends with
  // its period, on 2100-03-01.
  EXPECT_EQ(change("evt_4", "updated", {.more = R"("cancel_at_period_end":true,)"}), "200");
  EXPECT_THAT(subscriptions(), ElementsAre("zentile_pro active 2100-03-01"));
  EXPECT_THAT(rows("user_subscriptions", "user_token, subscription_namespace, maybe_stripe_billing_cycle_anchor"),
              ElementsAre("user_ann zentile 2026-01-01 00:00:01"));
  EXPECT_EQ(event_log().front(), "customer.subscription.created user_ann sub_1 cus_1 0 0");
  // The second subscription gets its own row. It was never paid, so it expires at once, on the day
  // on which its period began.
  EXPECT_EQ(change("evt_never_paid", "updated", {.status = "incomplete_expired", .number = 2}), "200");
  EXPECT_EQ(subscriptions().back(), "zentile_pro incomplete_expired 2026-02-01");
  // Events about a subscription change only its row. The credits come with a paid invoice.
  EXPECT_THAT(wallets(), IsEmpty());

  // Only the beginnings of the answers are compared, because the one about the unreadable status
  // goes on after BadParse. The largest 64-bit number as `cancel_at` is no date that can be
  // stored, which is an error of the server and not of the request.
  std::pair<TestSubscription, std::string_view> refused[] = {
      {{.product = "prod_other"}, R"(400 {"BadRequest":"no matching product"})"},
      {{.metadata = "{}"}, R"(400 {"BadRequest":"no user token in subscription event"})"},
      {{.status = "odd"}, R"(400 {"BadRequest":"Could not construct Stripe webhook event: BadParse)"},
      {{.more = R"("cancel_at":9223372036854775807,)"}, "500"},
      {{.items = 2},
       R"(500 {"ServerError":"Error extracting subscription from payload: Too many items in subscription sub_1 : 2"})"},
  };
  for (const auto& [subscription, answer] : refused)
    EXPECT_THAT(change("evt_5", "updated", subscription), StartsWith(std::string(answer)));
}

TEST_F(ZentileWebhook, ALateUpdateDoesNotEndARenewedPlan) {
  constexpr int64_t month = 28 * 86400;
  // `late` describes the period before the renewal, which was to end on 2026-02-01. Applied to the
  // renewed plan, it would end a plan that has just begun.
  const TestSubscription renewed, late{.more = R"("cancel_at_period_end":true,"cancel_at":1769904000,)",
                                       .period_start = renewed.period_start - month};
  for (auto account : {zentile, PaymentsNamespace::Murmela}) {
    execute("DELETE FROM user_subscriptions");
    auto tell = [&](std::string_view id, std::string_view how, const TestSubscription& subscription) {
      // The account is part of the event ID, so that the second round doesn't repeat the IDs of
      // the first.
      return deliver(account, stripe.delivery(account, fmt::format("{}_{}", account, id),
                                              fmt::format("customer.subscription.{}", how), subscription.json()));
    };
    auto stored = [&] {
      return rows("user_subscriptions",
                  "maybe_stripe_subscription_status, DATE(current_billing_period_start_at), maybe_cancel_at");
    };
    EXPECT_EQ(tell("1", "updated", renewed), "200");
    EXPECT_EQ(tell("2", "updated", late), "200");
    EXPECT_THAT(stored(), ElementsAre("active 2026-02-01"));
    // A deletion counts even with the older period, because it is final. The row then takes over
    // its period, which began on 2026-01-04.
    EXPECT_EQ(tell("3", "deleted", {.status = "canceled", .period_start = late.period_start}), "200");
    EXPECT_THAT(stored(), ElementsAre("canceled 2026-01-04"));
  }
}

TEST_F(ZentileWebhook, TheNewestEventCountsInAnyOrderOfDelivery) {
  struct Happening {
    std::string type, object;
  };
  // These happen one second apart. When the server asks Stripe about the invoice, the response is from before the
  // plan was changed.
  const Happening happenings[] = {
      {"customer.subscription.created", TestSubscription{.status = "incomplete"}.json()},
      {"invoice.paid", R"({"object":"invoice","id":"in_1","status":"paid","subscription":"sub_1"})"},
      {"customer.subscription.updated", at_stripe.json()},
      {"customer.subscription.updated", TestSubscription{.product = "prod_test_max"}.json()},
      {"customer.subscription.updated", TestSubscription{.product = "prod_test_basic"}.json()},
  };
  int delivered = 0;
  auto tell = [&](PaymentsNamespace account, int happening) {
    const auto& [type, object] = happenings[happening];
    auto id = fmt::format("evt_{}", ++delivered);
    // The index is added to the creation time in seconds, so the last happening is the newest one
    // in whatever order they are delivered.
    EXPECT_EQ(deliver(account, stripe.delivery(account, id, type, object, 1769904000 + happening)), "200");
  };
  auto stored = [&] {
    return rows("user_subscriptions",
                "maybe_stripe_subscription_status, maybe_stripe_product_id, maybe_stripe_invoice_is_paid");
  };
  for (auto account : {zentile, PaymentsNamespace::Murmela}) {
    // Only one of the accounts stores whether the invoice is paid. For the other one the column is
    // NULL and adds no word.
    std::string paid = account == zentile ? " 1" : "";
    // Five events have 120 orders. After each of them, the row must show the basic plan of the
    // newest event and, where it is stored, the payment.
    std::vector<int> order{0, 1, 2, 3, 4};
    do {
      execute("DELETE FROM user_subscriptions");
      for (int happening : order) tell(account, happening);
      EXPECT_THAT(stored(), ElementsAre("active prod_test_basic" + paid)) << fmt::format("{}", fmt::join(order, ","));
    } while (std::ranges::next_permutation(order).found);

    // Simulates a row from before these times were stored.
    execute("UPDATE user_subscriptions SET maybe_stripe_event_created_at = NULL");
    // Without a stored time there is nothing to compare with, so this event replaces the plan
    // although a newer one has been handled before.
    tell(account, 3);
    EXPECT_THAT(stored(), ElementsAre("active prod_test_max" + paid));
  }
}

TEST_F(ZentileWebhook, ARepeatedEventDoesNotUndoAChangeInTheSameSecond) {
  for (auto account : {zentile, PaymentsNamespace::Murmela}) {
    execute("DELETE FROM user_subscriptions");
    // The third delivery has the same ID and content as the first. As the creation times can't
    // tell which plan is newer, it must be recognized as a repetition, or else pro would replace
    // max.
    for (std::string product : {"prod_test_pro", "prod_test_max", "prod_test_pro"})
      EXPECT_EQ(deliver(account,
                        stripe.delivery(account, fmt::format("{}_{}", account, product),
                                        "customer.subscription.updated", TestSubscription{.product = product}.json())),
                "200");
    EXPECT_THAT(rows("user_subscriptions", "maybe_stripe_product_id"), ElementsAre("prod_test_max"));
  }
}

TEST_F(ZentileWebhook, APlanThatIsCanceledBeforeItsPaymentArrivesEnds) {
  const TestSubscription canceled{.status = "canceled", .more = R"("canceled_at":1740787200,)"};
  // When the server asks about the paid subscription, Stripe's response either shows the
  // cancellation already or still describes an active plan.
  for (const auto& told_with_the_payment : {canceled, TestSubscription{}}) {
    execute("DELETE FROM user_subscriptions");
    at_stripe = told_with_the_payment;
    // The status takes the place of the number, so the two rounds have different invoices and
    // event IDs.
    EXPECT_EQ(pay_invoice(told_with_the_payment.status, "subscription_create"), "200");
    // The deletion was created one second before the time of the invoice, 1769904000, but arrives
    // after the payment. It must end the plan nevertheless.
    EXPECT_EQ(deliver(zentile, stripe.delivery(zentile, "evt_end", "customer.subscription.deleted", canceled.json(),
                                               1769903999)),
              "200");
    EXPECT_THAT(subscriptions(), ElementsAre("zentile_pro canceled 1 2024-02-25"));
  }
}

TEST_F(ZentileWebhook, PagesStaffWhenAnInaccessibleAccountHasPaid) {
  std::vector<std::string> paged;
  auto& pager = server.state->pager;
  // Collects the pages instead of sending them. The page "last" shuts the worker down, so
  // run_worker() returns once it has handled the pages queued before it.
  pager = Pager({}, [&](const PagerSettings&, const NotificationDetails& page) -> Result<void> {
    if (page.title == "last") pager.shutdown_worker();
    else paged.push_back(page.user_token.value_or("") + ": " + page.description.value_or(""));
    return {};
  });
  execute("UPDATE users SET email_is_synthetic = TRUE WHERE username = 'ann'");
  // The payer has no real address, and the buyer's address already belongs to another account. It
  // can't be set for the payer, so staff must be told.
  execute("UPDATE users SET email_address = 'buyer@example.com' WHERE username = 'ben'");
  EXPECT_EQ(pay_invoice("1", "subscription_create"), "200");
  sessions = R"({"data":[{"id":"cs_1","customer_details":{"email":"Buyer@Example.com "}}]})";
  EXPECT_EQ(pay_pack("3"), "200");
  // The address is free again, so the next payment sets it for the payer instead of paging staff.
  // That is why three payments result in two pages.
  execute("UPDATE users SET email_address = 'ben@example.com' WHERE username = 'ben'");
  EXPECT_EQ(pay_invoice("2", "subscription_cycle"), "200");
  pager.enqueue_page({.title = "last"});
  pager.run_worker();
  EXPECT_THAT(paged, ElementsAre(StartsWith("user_ann: buyer@example.com bought the plan while logged out."),
                                 StartsWith("user_ann: buyer@example.com bought the pack while logged out.")));
  EXPECT_THAT(rows("users", "email_address"), ElementsAre("buyer@example.com", "ben@example.com"));
}

TEST_F(ZentileWebhook, APackSetsTheAddressOfAnAccountWithoutOne) {
  execute("UPDATE users SET email_is_synthetic = TRUE WHERE username = 'ann'");
  // The cases build on each other. A missing or blank address changes nothing, the third one is
  // stored without spaces and in lower case, and the fourth finds a real address and leaves it
  // alone.
  const std::pair<std::string, std::string> cases[] = {{"null", "ann@example.com"},
                                                       {R"({"email":" "})", "ann@example.com"},
                                                       {R"({"email":" Buyer@Example.com"})", "buyer@example.com"},
                                                       {R"({"email":"other@example.com"})", "buyer@example.com"}};
  for (int number = 0; const auto& [details, address] : cases) {
    sessions = fmt::format(R"({{"data":[{{"id":"cs_1","customer_details":{}}}]}})", details);
    EXPECT_EQ(pay_pack(std::to_string(++number)), "200");
    EXPECT_THAT(rows("users", "email_address"), ElementsAre(address, "ben@example.com")) << details;
  }
}

TEST_F(ZentileWebhook, SimultaneousEventsOfAPurchaseResultInAnActivePlan) {
  for (int round = 0; round < 10; ++round) {
    // Each round begins without a row, so that the two events compete to create it. The active
    // plan must win, whichever comes first.
    execute("DELETE FROM user_subscriptions");
    at_once(2, [&](int i) {
      return i ? change("evt_1", "created", {.status = "incomplete"}) : change("evt_2", "updated", {});
    });
    EXPECT_THAT(subscriptions(), ElementsAre("zentile_pro active 2100-03-03"));
  }
}

TEST_F(ZentileWebhook, OtherEventsAreOnlyLogged) {
  // The object has no user, ID or customer, so its log entry consists of the type and two flags.
  // The event invoice.payment_succeeded needs no further handling, because Stripe reports the same
  // payment with invoice.paid.
  for (auto type : {"invoice.payment_succeeded", "invoice.payment_failed", "charge.refunded"})
    EXPECT_EQ(report(type, type, R"({"object":"any"})"), "200");
  EXPECT_THAT(event_log(),
              ElementsAre("invoice.payment_succeeded 0 1", "invoice.payment_failed 0 0", "charge.refunded 0 0"));
}

TEST_F(ZentileWebhook, AcceptsOnlyEventsFromStripe) {
  auto from = [&](std::string address) {
    auto delivery = stripe.delivery(zentile, "evt_1", "charge.updated", R"({"object":"charge"})");
    delivery.headers.set("X-Forwarded-For", std::move(address));
    return deliver(zentile, delivery);
  };
  // The first address in the header counts, even if one of Stripe's follows it.
  EXPECT_EQ(
      from("10.0.0.1, 54.187.216.72"),
      R"(400 {"BadRequest":"Improper client IP address. Error: Not a valid Stripe webhook IP address: \"10.0.0.1\""})");
  auto for_the_other_account = stripe.delivery(PaymentsNamespace::Murmela, "evt_1", "a.b", R"({"object":"a"})");
  EXPECT_EQ(deliver(zentile, for_the_other_account),
            R"(400 {"BadRequest":"Could not construct Stripe webhook event: BadSignature"})");
  // The encoding of the body is checked before the signature, so this is the error reported
  // although the signature is for the other account, too.
  EXPECT_THAT(deliver(zentile, {for_the_other_account.headers, "\xff"}),
              StartsWith(R"(400 {"BadRequest":"Could not decode request body to UTF-8: )"));
  EXPECT_THAT(event_log(), IsEmpty());

  // An IPv4 address is also recognized in its IPv6 form and with a port. The loopback address is
  // accepted here, but no longer once the account's environment is production, as the end of the
  // test shows.
  for (auto address : {"127.0.0.1", "::ffff:3.18.12.63", "3.18.12.63:51234"}) EXPECT_EQ(from(address), "200");
  auto in_production = *server.state->stripe;
  in_production.zentile.environment = ServerEnvironment::Production;
  server.state->stripe = std::make_shared<StripeAccounts>(in_production);
  EXPECT_THAT(from("127.0.0.1"), StartsWith("400"));
}

}  // namespace
