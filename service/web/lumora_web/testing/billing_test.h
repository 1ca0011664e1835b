#pragma once
// A fixture for tests of billing, with the users ann and ben and a stand-in for Stripe.
#include "service/web/lumora_web/testing/stripe_stand_in.h"
#include "service/web/lumora_web/testing/two_users_test.h"

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::StartsWith;

// A base class rather than a member of BillingTest, because members are constructed after all
// bases, when the server has already read STRIPE_API_URL.
struct WithStripe {
  StripeStandIn stripe;
};

// WithStripe must stay first: bases are constructed in this order, so the address is set before
// TwoUsersTest starts the server.
class BillingTest : protected WithStripe, public TwoUsersTest {
 protected:
  // Sends an event to the webhook. Returns "200", or the status and the body of the error response.
  std::string deliver(PaymentsNamespace account, const Delivery& delivery) {
    // The signing secret also depends on the account, so pass the same one here as to
    // StripeStandIn::delivery.
    auto path = account == PaymentsNamespace::Zentile ? "/v1/stripe_zentile/webhook" : "/v1/stripe/webhook";
    auto response = server.ask("POST", path, delivery.headers, delivery.body);
    // The body decides, not the status: a 200 with another body is returned as "200 " and that
    // body.
    return response.body == R"({"success":true})" ? "200" : fmt::format("{} {}", response.status, response.body);
  }

  // Inserts a subscription of ann's, which is active until 2100.
  void subscribe(PaymentsNamespace account, Columns columns = {}) {
    constexpr DateTime end = std::chrono::sys_days(std::chrono::year(2100) / 1 / 1);
    server.db.insert("user_subscriptions",
                     with_defaults(std::move(columns), {{"token", "subscription_1"},
                                                        {"user_token", ann},
                                                        {"subscription_namespace", account},
                                                        {"subscription_product_slug", "pro"},
                                                        {"maybe_stripe_subscription_id", "sub_1"},
                                                        {"maybe_stripe_customer_id", "cus_plan"},
                                                        {"maybe_stripe_product_id", "prod_1"},
                                                        {"maybe_stripe_subscription_status", "active"},
                                                        {"current_billing_period_end_at", end},
                                                        {"subscription_expires_at", end}}));
  }

  std::vector<std::string> rows(std::string_view table, std::string_view columns) const {
    // The query ends with ORDER BY id, so `table` may include a WHERE clause but no ordering of
    // its own.
    return rows_of(server.db, table, columns);
  }
  std::vector<std::string> event_log() const {
    return rows("stripe_webhook_event_logs",
                "stripe_event_type, maybe_user_token, maybe_stripe_event_entity_id, maybe_stripe_customer_id,"
                " action_was_taken, should_ignore_retry");
  }
  void execute(std::string_view sql) const { must(Transactor(server.db).execute(sql)); }
};
