// Tests purchases, from the checkout, through Stripe's events, to the credits in the wallet.
#include <gmock/gmock.h>

#include "lib/http_client/http_client.h"
#include "service/web/lumora_web/testing/stripe_stand_in.h"
#include "tests/end_to_end/running_server.h"

namespace {

using testing::ElementsAre, testing::HasSubstr;

struct Session {
  std::string signed_session;
};
struct SignedUp {
  Session session;
};

TEST(Purchase, AVisitorSubscribesAndThenBuysAPack) {
  StripeStandIn stripe;
  // The server must not hold a database connection while it waits for Stripe. There is only one, which the stand-in for
  // Stripe uses before it responds.
  SetEnvironment one_connection("MYSQL_MAX_CONNECTIONS", "1"), none_ahead("MYSQL_MIN_CONNECTIONS", "0");
  RunningServer server;
  auto answer_while_the_pool_is_free = [&](std::string path, std::string body) {
    stripe.answer("GET", path, [&server, body](auto&) {
      return http::Response{.status = server.state->mysql.acquire() ? 200 : 500, .body = body};
    });
  };
  auto send = [&](std::string path, http::Headers headers, std::string body = {}) {
    headers.add("Content-Type", "application/json");
    auto response = must(http::fetch(
        {.method = body.empty() ? "GET" : "POST", .url = server.url() + path, .headers = headers, .body = body}));
    EXPECT_EQ(response.status, 200) << path << ": " << response.body;
    return response;
  };
  auto report_twice = [&](std::string_view type, std::string_view object) {
    auto delivery = stripe.delivery(PaymentsNamespace::Zentile, type, type, object);
    auto deliver = [&] { send("/v1/stripe_zentile/webhook", delivery.headers, delivery.body); };
    std::jthread one(deliver), other(deliver);
  };
  auto metadata_on = [&](std::string object) {
    return fmt::format(R"({{"user_token":"{}"}})", stripe.last_parameters()[object + "[metadata][user_token]"]);
  };

  auto signup =
      send("/v1/stripe_zentile/user_signup_subscription_checkout", {}, R"({"plan":"zentile_pro","cadence":"monthly"})");
  auto cookie = "session=" + must(json::read<SignedUp>(signup.body)).session.signed_session;
  EXPECT_THAT(std::string(signup.headers.get("Set-Cookie").value_or("")), HasSubstr(cookie));
  const http::Headers as_buyer{{"Cookie", cookie}};

  auto subscription = TestSubscription{.metadata = metadata_on("subscription_data")}.json();
  answer_while_the_pool_is_free("/v1/subscriptions/sub_1", subscription);
  report_twice("customer.subscription.created", subscription);
  report_twice("invoice.paid", R"({"object":"invoice","id":"in_1","status":"paid","subscription":"sub_1",
      "billing_reason":"subscription_create","customer_email":" Buyer@Example.com"})");
  EXPECT_THAT(send("/v1/subscriptions/namespace/zentile", as_buyer).body, HasSubstr(R"("product_slug":"zentile_pro")"));
  EXPECT_THAT(rows_of(server.db, "users", "email_address, email_is_synthetic"), ElementsAre("buyer@example.com 0"));

  send("/v1/stripe_zentile/checkout/credits_pack", as_buyer, R"({"credits_pack":"zentile_1000"})");
  EXPECT_EQ(stripe.last_parameters()["customer"], "cus_1");
  answer_while_the_pool_is_free("/v1/checkout/sessions", R"({"data":[{"id":"cs_1"}]})");
  answer_while_the_pool_is_free("/v1/checkout/sessions/cs_1/line_items",
                                R"({"data":[{"quantity":2,"price":{"id":"p","product":"prod_test_1000"}}]})");
  report_twice("payment_intent.succeeded",
               fmt::format(R"({{"object":"payment_intent","id":"pi_1","status":"succeeded","metadata":{}}})",
                           metadata_on("payment_intent_data")));
  EXPECT_THAT(send("/v1/credits/namespace/zentile", as_buyer).body,
              HasSubstr(R"("monthly_credits":3750,"banked_credits":2000,"sum_total_credits":5750)"));
}

}  // namespace
