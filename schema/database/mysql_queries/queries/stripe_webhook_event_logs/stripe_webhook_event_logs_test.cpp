/*
 * Checks that a later log entry replaces an earlier one, and that two simultaneous deliveries of
 * an event don't both handle it unless the first fails. The second part uses two threads with a
 * transaction each, so it depends on real row locks in the database.
 */
#include "schema/database/mysql_queries/queries/stripe_webhook_event_logs/stripe_webhook_event_logs.h"

#include <gtest/gtest.h>

#include <thread>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

constexpr DateTime created = std::chrono::sys_days(std::chrono::year(2026) / 3 / 1);

// The customer id is left unset so that the test also covers a NULL column.
InsertStripeWebhookEventLog event(bool should_ignore_retry) {
  return {.stripe_event_id = "evt_1",
          .stripe_event_type = "invoice.paid",
          .maybe_stripe_event_entity_id = "in_1",
          .stripe_event_created_at = created,
          .stripe_is_production = true,
          .maybe_user_token = "user_ann",
          .action_was_taken = should_ignore_retry,
          .should_ignore_retry = should_ignore_retry};
}

TEST(StripeWebhookEventLogs, LaterDeliveryReplacesTheRow) {
  TestDatabase db;
  EXPECT_FALSE(must(get_stripe_webhook_event_log_by_id_with_connection(db, "evt_1")));
  must(insert_stripe_webhook_event_log(db, event(false)));
  EXPECT_FALSE(must(get_stripe_webhook_event_log_by_id_with_connection(db, "evt_1"))->should_ignore_retry);
  must(insert_stripe_webhook_event_log(db, event(true)));
  EXPECT_TRUE(must(get_stripe_webhook_event_log_by_id_with_connection(db, "evt_1"))->should_ignore_retry);
  // CONCAT_WS skips NULL arguments, so IFNULL puts a "-" in place of the missing customer id to
  // make it visible.
  auto row = must(Transactor(db).fetch_one<std::string>(
      "SELECT CONCAT_WS(' ', stripe_event_id, stripe_event_type, maybe_stripe_event_entity_id,"
      " IFNULL(maybe_stripe_customer_id, '-'), stripe_event_created_at, stripe_is_production, maybe_user_token,"
      " action_was_taken) FROM stripe_webhook_event_logs"));
  EXPECT_EQ(row, "evt_1 invoice.paid in_1 - 2026-03-01 00:00:00 1 user_ann 1");
}

// Delivers one event twice at the same time, and returns how often it was handled.
int deliver_twice(const TestDatabase& db, bool first_one_fails) {
  // Atomic because both threads increment it and the main thread polls it.
  std::atomic<int> handled = 0;
  auto deliver = [&](bool fails) {
    auto transaction = must(db.pool().begin());
    if (!must(claim_stripe_webhook_event(transaction, "evt_1", "invoice.paid", created)).is_settled) {
      ++handled;
      // Keeps the first transaction open long enough for the second delivery to reach its claim
      // and wait there.
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      // Rolling back also undoes the claim, so the waiting delivery finds the event unsettled and
      // handles it.
      if (fails) return must(transaction.rollback());
      must(insert_stripe_webhook_event_log(transaction, event(true)));
    }
    must(transaction.commit());
  };
  // The main thread waits until this one holds the claim, so the delivery that may fail is the
  // first.
  std::jthread first([&] { deliver(first_one_fails); });
  while (handled == 0) std::this_thread::yield();
  deliver(false);
  // Joined explicitly, because the destructor would join only after the return value had been
  // read.
  first.join();
  return handled;
}

TEST(StripeWebhookEventLogs, EventIsHandledAgainOnlyIfTheFirstAttemptFailed) {
  // After a commit the second delivery sees a settled event, so the count stays at 1; after a
  // rollback it handles the event too, which makes 2.
  EXPECT_EQ(deliver_twice(TestDatabase(), false), 1);
  EXPECT_EQ(deliver_twice(TestDatabase(), true), 2);
}

}  // namespace
}  // namespace mysql_queries
