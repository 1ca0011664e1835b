/*
 * Checks the subscription endpoints through requests to a test server with two users, Ann and Ben.
 * The first test subscribes Ann and edits the row directly to reach the cancelled state; the
 * second reads the stored row back.
 */
#include "service/web/lumora_web/testing/billing_test.h"

namespace {

using SessionSubscription = BillingTest;

TEST_F(SessionSubscription, ShowsTheNextBillOrTheEnd) {
  subscribe(PaymentsNamespace::Zentile);
  constexpr auto path = "subscriptions/namespace/zentile";
  EXPECT_EQ(ask("GET", path, as_ann),
            R"({"success":true,"active_subscription":{"subscription_token":"subscription_1","namespace":"zentile",)"
            R"("product_slug":"pro","next_bill_at":"2100-01-01T00:00:00Z","subscription_end_at":null}})");
  // Sets both dates, so that the next check shows which one counts: the 2099 one, although the
  // 2026 one is earlier.
  execute("UPDATE user_subscriptions SET maybe_cancel_at = '2099-01-01', maybe_canceled_at = '2026-01-01'");
  EXPECT_THAT(ask("GET", path, as_ann),
              HasSubstr(R"("next_bill_at":null,"subscription_end_at":"2099-01-01T00:00:00Z")"));

  constexpr auto none = R"({"success":true,"active_subscription":null})";
  EXPECT_EQ(ask("GET", path, as_ben), none);
  EXPECT_EQ(ask("GET", "subscriptions/namespace/murmela", as_ann), none);
  // The namespace in the path is case-sensitive; another case is an unknown path, not an empty
  // answer.
  EXPECT_EQ(ask("GET", "subscriptions/namespace/ZENTILE", as_ann), "404");
  EXPECT_EQ(ask("GET", path, signed_out), "401");
}

TEST_F(SessionSubscription, StoresTheReasonForUnsubscribing) {
  constexpr auto path = "subscriptions/unsubscribe_reason";
  auto from_home = as_ann;
  from_home.add("X-Forwarded-For", "10.0.0.7");
  EXPECT_EQ(ask("POST", path, from_home, R"({"reason":"too 'dear'"})"), R"({"success":true})");
  EXPECT_EQ(ask("POST", path, signed_out, R"({"reason":"none"})"), "401");
  // The quotes arrive unchanged, the address is the one from the X-Forwarded-For header, and the
  // signed-out request has left no second row.
  EXPECT_THAT(rows("unsubscribe_reason", "user_token, feedback_reason, ip_address"),
              ElementsAre("user_ann too 'dear' 10.0.0.7"));
}

}  // namespace
