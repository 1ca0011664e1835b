#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/testing/billing_test.h"

namespace {

constexpr auto murmela = PaymentsNamespace::Murmela;

class MurmelaBilling : public BillingTest {
 protected:
  MurmelaBilling() {
    Plan plus{.slug = "plus", .stripe_product_id = "prod_plus", .stripe_price_id = "price_plus"};
    server.state->premium_plans = {
        .production_by_slug = {{"live", plus}},
        .development_by_slug = {{"plus", plus}, {"priceless", {.slug = "priceless", .stripe_product_id = "prod_2"}}},
        .by_stripe_product_id = {{"prod_plus", plus}}};
  }

  // Returns the status, followed by the target of a redirect or else by the body.
  std::string visit(std::string path, http::Headers who, std::string body = {}, std::string host = "localhost:6000") {
    who.add("Host", std::move(host));
    auto response = server.ask(body.empty() ? "GET" : "POST", "/v1/stripe/" + path, who, body);
    return fmt::format("{} {}", response.status, response.headers.get("Location").value_or(response.body));
  }
  std::string report(std::string_view id, std::string_view type, std::string_view object) {
    return deliver(murmela, stripe.delivery(murmela, id, type, object));
  }
  std::string change(std::string_view id, std::string_view how, TestSubscription subscription) {
    subscription.is_older_version = true;
    return report(id, fmt::format("customer.subscription.{}", how), subscription.json());
  }
  auto subscriptions() const {
    return rows("user_subscriptions",
                "subscription_namespace, subscription_product_slug, maybe_stripe_subscription_status,"
                " maybe_stripe_billing_cycle_anchor, DATE(subscription_expires_at)");
  }
  std::string anns_customer() const { return rows("users", "maybe_stripe_customer_id").front(); }
};

TEST_F(MurmelaBilling, CheckoutSellsThePlanToTheCaller) {
  execute("UPDATE users SET maybe_stripe_customer_id = IF(username = 'ann', 'cus_1', 'odd')");
  EXPECT_EQ(visit("checkout/create_redirect", as_ann, R"({"internal_plan_key":"plus","maybe_tolt_referral":"a&b"})"),
            R"(200 {"success":true,"stripe_checkout_redirect_url":"https://stripe.example/pay"})");
  Parameters expected{{"mode", "subscription"},
                      {"success_url", "http://localhost:7000/checkout_success"},
                      {"cancel_url", "http://localhost:7000/checkout_cancel"},
                      {"line_items[0][price]", "price_plus"},
                      {"line_items[0][quantity]", "1"},
                      {"automatic_tax[enabled]", "true"},
                      {"customer", "cus_1"}};
  for (std::string place : {"metadata", "subscription_data[metadata]"})
    expected.insert({{place + "[user_token]", "user_ann"},
                     {place + "[username]", "ann"},
                     {place + "[email]", "ann@example.com"},
                     {place + "[tolt_referral]", "a&b"}});
  EXPECT_EQ(stripe.last_parameters(), expected);
  EXPECT_EQ(stripe.requests()[0].headers.get("Authorization"), "Bearer development-only-murmela");

  EXPECT_EQ(visit("checkout/redirect?product=plus&maybe_tolt_referral=c%26d", as_ben),
            "302 https://stripe.example/pay");
  EXPECT_EQ(stripe.last_parameters()["metadata[tolt_referral]"], "c&d");
  EXPECT_FALSE(stripe.last_parameters().contains("customer"));
}

TEST_F(MurmelaBilling, CheckoutErrors) {
  constexpr auto no_key = R"(400 {"BadRequest":{"reason":"no product key supplied"}})";
  EXPECT_EQ(visit("checkout/create_redirect", as_ann, "{}"), no_key);
  EXPECT_EQ(visit("checkout/redirect", as_ann), no_key);
  for (std::string plan : {"", "live", "priceless"})
    EXPECT_EQ(visit("checkout/redirect?product=" + plan, signed_out), R"(404 "PlanNotFound")");
  constexpr auto path = "checkout/redirect?product=plus";
  EXPECT_EQ(visit(path, signed_out), R"(401 "InvalidSession")");
  EXPECT_EQ(visit(path, {{"Cookie", "session=forged"}}), R"(500 "ServerError")");
  EXPECT_EQ(visit(path, as_ann, "", "elsewhere.example"), R"(500 "ServerError")");
  subscribe(PaymentsNamespace::Zentile);
  EXPECT_EQ(visit(path, as_ann), R"(400 "UserAlreadyHasPlan")");
  EXPECT_THAT(stripe.requests(), IsEmpty());

  stripe.answer("POST", "/v1/checkout/sessions", {.status = 402});
  visit(path, as_ben);
  EXPECT_EQ(visit(path, as_ben), R"(500 "StripeError")");
}

TEST_F(MurmelaBilling, CustomersDeletedAtStripeBuyAsNewOnes) {
  stripe.answer("POST", "/v1/checkout/sessions", [](const ReceivedRequest& request) {
    if (!request.body.contains("customer=cus_gone")) return http::Response{.body = R"({"id":"cs_1","url":"page"})"};
    return http::Response{.status = 400,
                          .body = R"({"error":{"code":"resource_missing",)"
                                  R"("message":"No such customer: 'cus_gone'","param":"customer"}})"};
  });
  const std::pair<std::string, std::string> checkouts[] = {
      {"stripe/checkout/create_redirect", R"({"internal_plan_key":"plus"})"},
      {"stripe_zentile/checkout/credits_pack", R"({"credits_pack":"zentile_1000"})"},
      {"stripe_zentile/checkout/subscription", R"({"plan":"zentile_pro","cadence":"monthly"})"},
      {"stripe_zentile/user_signup_subscription_checkout", R"({"plan":"zentile_pro","cadence":"monthly"})"},
  };
  visit("checkout/redirect?product=plus", as_ben);  // uses up the stand-in's default response
  auto who = as_ann;
  who.add("Host", "localhost:6000");
  for (const auto& [path, body] : checkouts) {
    execute("UPDATE users SET maybe_stripe_customer_id = 'cus_gone'");
    server.db.insert("user_stripe_customer_links",
                     {{"user_token", ann}, {"payments_namespace", "zentile"}, {"stripe_customer_id", "cus_gone"}});
    auto asked_before = stripe.requests().size();
    for (int times = 0; times < 2; ++times)
      EXPECT_THAT(ask("POST", path, who, body), HasSubstr(R"(url":"page")")) << path;
    EXPECT_EQ(stripe.requests().size() - asked_before, 3u) << path;
    EXPECT_THAT(rows("users", "maybe_stripe_customer_id"), ElementsAre("", "cus_gone"));
  }
}

TEST_F(MurmelaBilling, PortalIsForCustomers) {
  EXPECT_EQ(visit("portal/redirect", signed_out), R"(401 "InvalidSession")");
  EXPECT_EQ(visit("portal/redirect", as_ann), R"(401 "InvalidSession")");
  execute("UPDATE users SET maybe_stripe_customer_id = IF(username = 'ann', 'cus_1', 'odd'), is_banned = TRUE");
  EXPECT_EQ(visit("portal/redirect", as_ben), R"(500 "ServerError")");

  EXPECT_EQ(visit("portal/create_redirect", as_ann, "{}"),
            R"(200 {"success":true,"stripe_portal_redirect_url":"https://stripe.example/portal"})");
  EXPECT_EQ(stripe.last_parameters(), (Parameters{{"customer", "cus_1"},
                                                  {"configuration", "bpc_development"},
                                                  {"return_url", "http://localhost:7000/portal_closed"}}));
  EXPECT_EQ(visit("portal/redirect?portal_config_id=bpc_2", as_ann), "302 https://stripe.example/portal");
  EXPECT_EQ(stripe.last_parameters()["configuration"], "bpc_2");
}

TEST_F(MurmelaBilling, GoingToStripeRemovesTheSessionFromTheCache) {
  http::Request request;
  request.headers = as_ann;
  auto is_let_in = [&] { return require_user_session({request, *server.state}).has_value(); };
  for (std::string path : {"checkout/redirect?product=plus", "portal/redirect"}) {
    execute("UPDATE users SET is_banned = FALSE");
    server.state->session_checker.try_delete_session_cache(request);
    ASSERT_TRUE(is_let_in());
    execute("UPDATE users SET is_banned = TRUE");
    ASSERT_TRUE(is_let_in());
    visit(path, as_ann);
    EXPECT_FALSE(is_let_in()) << path;
  }
}

TEST_F(MurmelaBilling, ASubscriptionCountsFromItsPaymentToItsEnd) {
  auto active = [&] { return ask("GET", "billing/active_subscriptions", as_ann); };
  constexpr auto none = R"({"success":true,"maybe_loyalty_program":null,"active_subscriptions":[]})";
  EXPECT_EQ(change("evt_1", "created", {.status = "incomplete", .product = "prod_other"}), "200");
  EXPECT_THAT(subscriptions(), ElementsAre("murmela unknown incomplete 2026-02-01"));
  EXPECT_EQ(anns_customer(), "cus_1");
  EXPECT_EQ(active(), none);

  EXPECT_EQ(change("evt_2", "updated", {.product = "prod_plus"}), "200");
  EXPECT_EQ(change("evt_2", "updated", {.status = "unpaid"}), "200");
  EXPECT_THAT(subscriptions(), ElementsAre("murmela plus active 2100-03-03"));
  EXPECT_THAT(active(), HasSubstr(R"([{"namespace":"murmela","product_slug":"plus"}])"));

  execute("UPDATE users SET maybe_stripe_customer_id = 'cus_newer'");
  EXPECT_EQ(change("evt_3", "deleted", {.status = "canceled", .more = R"("canceled_at":1740787200,)"}), "200");
  EXPECT_EQ(change("evt_4", "updated", {}), "200");
  EXPECT_THAT(subscriptions(), ElementsAre("murmela unknown canceled 2024-02-25"));
  EXPECT_EQ(anns_customer(), "cus_newer");
  EXPECT_EQ(active(), none);
  EXPECT_EQ(ask("GET", "billing/active_subscriptions", signed_out), "401");
  EXPECT_THAT(event_log(), ElementsAre("customer.subscription.created user_ann sub_1 cus_1 1 1",
                                       "customer.subscription.updated user_ann sub_1 cus_1 1 1",
                                       "customer.subscription.deleted user_ann sub_1 cus_1 1 1",
                                       "customer.subscription.updated user_ann sub_1 cus_1 0 1"));
}

TEST_F(MurmelaBilling, FailedAttemptsDoNotReplaceASubscribersCustomer) {
  const std::tuple<std::string, TestSubscription, std::string> events[] = {
      {"created", {.status = "incomplete", .number = 1}, "cus_1"},
      {"created", {.number = 2}, "cus_2"},
      {"updated", {.status = "incomplete_expired", .number = 1}, "cus_2"},
      {"created", {.status = "incomplete", .number = 3}, "cus_2"},
      {"updated", {.number = 3}, "cus_3"},
  };
  for (int i = 0; const auto& [how, subscription, customer] : events) {
    EXPECT_EQ(change(fmt::format("evt_{}", ++i), how, subscription), "200");
    EXPECT_EQ(anns_customer(), customer) << i;
  }
}

TEST_F(MurmelaBilling, NoSubscriptionIsStoredWithoutItsCustomer) {
  execute("ALTER TABLE users ADD CONSTRAINT no_customer CHECK (maybe_stripe_customer_id IS NULL)");
  auto failed = change("evt_1", "created", {});
  execute("ALTER TABLE users DROP CONSTRAINT no_customer");
  EXPECT_THAT(failed, StartsWith(R"(500 {"ServerError":"Mysql error: )"));
  EXPECT_THAT(subscriptions(), IsEmpty());
  EXPECT_EQ(change("evt_1", "created", {}), "200");
  EXPECT_EQ(anns_customer(), "cus_1");
}

TEST_F(MurmelaBilling, OtherEventsAreOnlyLogged) {
  constexpr auto invoice = R"({"object":"invoice","id":"in_1","customer":"cus_1","metadata":{"user_token":"user_x"}})";
  EXPECT_EQ(report("evt_1", "invoice.updated", invoice), "200");
  EXPECT_EQ(report("evt_1", "invoice.updated", invoice), "200");
  EXPECT_EQ(report("evt_2", "invoice.paid", invoice), "200");
  EXPECT_EQ(report("evt_3", "customer.subscription.created", invoice), "200");
  EXPECT_EQ(report("evt_4", "weather.changed", invoice), "200");
  EXPECT_EQ(report("evt_5", "customer.deleted", R"({"object":"customer","id":"cus_2"})"), "200");
  EXPECT_EQ(change("evt_6", "created", {.metadata = "{}"}), "200");
  EXPECT_THAT(report("evt_7", "credit_note.created", R"({"object":"credit_note"})"),
              StartsWith(R"(400 {"BadRequest":"Could not construct Stripe webhook event: BadParse)"));
  EXPECT_EQ(change("evt_8", "deleted", {.items = 0}),
            R"(500 {"ServerError":"Error extracting subscription from 'customer.subscription.deleted' payload: )"
            R"(Too many items in subscription sub_1 : 0"})");
  EXPECT_THAT(deliver(murmela, stripe.delivery(PaymentsNamespace::Zentile, "evt_9", "invoice.updated", invoice)),
              StartsWith("400"));
  EXPECT_THAT(
      event_log(),
      ElementsAre("invoice.updated user_x in_1 cus_1 0 0", "invoice.paid 0 0", "customer.subscription.created 0 0",
                  "Unknown 0 0", "customer.deleted cus_2 cus_2 0 0", "customer.subscription.created sub_1 cus_1 0 1"));
  EXPECT_THAT(subscriptions(), IsEmpty());
}

}  // namespace
