#include "service/web/lumora_web/testing/billing_test.h"

namespace {

class ZentileBilling : public BillingTest {
 protected:
  std::string post(std::string path, const http::Headers& who, std::string body) {
    return ask("POST", "stripe_zentile/" + path, who, std::move(body));
  }
  void link_customer() {
    server.db.insert("user_stripe_customer_links",
                     {{"user_token", ann}, {"payments_namespace", "zentile"}, {"stripe_customer_id", "cus_link"}});
  }

  static Parameters joined(std::initializer_list<Parameters> parts) {
    Parameters all;
    for (auto part : parts) all.merge(part);
    return all;
  }
  static Parameters checkout_for_ann(std::string mode, std::string price, std::string what_comes_of_it) {
    Parameters parameters{{"mode", mode},
                          {"success_url", "http://localhost:7000/checkout_success"},
                          {"cancel_url", "http://localhost:7000/checkout_cancel"},
                          {"line_items[0][price]", price},
                          {"line_items[0][quantity]", "1"},
                          {"automatic_tax[enabled]", "true"}};
    for (const auto& place : {std::string("metadata"), what_comes_of_it + "[metadata]"})
      parameters.insert({{place + "[user_token]", "user_ann"},
                         {place + "[username]", "ann"},
                         {place + "[email]", "ann@example.com"}});
    return parameters;
  }

  const Parameters saved_methods{{"saved_payment_method_options[allow_redisplay_filters][0]", "always"},
                                 {"saved_payment_method_options[allow_redisplay_filters][1]", "limited"},
                                 {"saved_payment_method_options[allow_redisplay_filters][2]", "unspecified"},
                                 {"saved_payment_method_options[payment_method_save]", "enabled"}};
  const std::string pro_yearly = R"({"plan":"zentile_pro","cadence":"yearly"})";
  const std::string signup = "user_signup_subscription_checkout";
};

TEST_F(ZentileBilling, APackIsSoldToTheCustomerOfThePlanOrElseOfTheLink) {
  auto buy = [&] { return post("checkout/credits_pack", as_ann, R"({"credits_pack":"zentile_2500"})"); };
  EXPECT_EQ(buy(), R"({"success":true,"stripe_checkout_redirect_url":"https://stripe.example/pay"})");
  auto pack = joined({checkout_for_ann("payment", "price_test_2500", "payment_intent_data"),
                      {{"line_items[0][adjustable_quantity][enabled]", "true"},
                       {"line_items[0][adjustable_quantity][minimum]", "1"},
                       {"line_items[0][adjustable_quantity][maximum]", "100"},
                       {"payment_intent_data[setup_future_usage]", "on_session"}}});
  EXPECT_EQ(stripe.last_parameters(), pack);
  EXPECT_EQ(stripe.requests()[0].headers.get("Authorization"), "Bearer development-only-zentile");

  link_customer();
  buy();
  EXPECT_EQ(stripe.last_parameters(), joined({pack, saved_methods, {{"customer", "cus_link"}}}));
  subscribe(PaymentsNamespace::Zentile);
  buy();
  EXPECT_EQ(stripe.last_parameters()["customer"], "cus_plan");

  EXPECT_EQ(post("checkout/credits_pack", signed_out, "{}"), "400 no credits pack supplied");
  EXPECT_EQ(post("checkout/credits_pack", signed_out, R"({"credits_pack":"zentile_1000"})"), "401");
}

TEST_F(ZentileBilling, APlanIsSoldToUsersWithoutOne) {
  link_customer();
  const std::string paths[] = {"checkout/subscription", signup};
  for (const auto& path : paths) {
    EXPECT_EQ(post(path, as_ann, "{}"), "400 no plan supplied");
    EXPECT_EQ(post(path, as_ann, R"({"plan":"zentile_pro"})"), "400 no cadence supplied");
    EXPECT_EQ(post(path, as_ann, pro_yearly),
              fmt::format(R"({{"success":true,"stripe_checkout_redirect_url":"https://stripe.example/pay"{}}})",
                          path == signup ? R"(,"generated_user":null,"session":null)" : ""));
    EXPECT_EQ(stripe.last_parameters(),
              joined({checkout_for_ann("subscription", "price_test_pro_year", "subscription_data"),
                      saved_methods,
                      {{"allow_promotion_codes", "true"}, {"customer", "cus_link"}}}));
  }
  EXPECT_EQ(post(paths[0], signed_out, pro_yearly), "401");
  auto logged_out = server.session_cookie(make_session(server.db, ann, {{"deleted_at", "2024-01-01"}}));
  for (const auto& path : paths) EXPECT_EQ(post(path, logged_out, pro_yearly), "401") << path;
  EXPECT_EQ(post(signup, {{"Authorization", "Bearer zentile_api_1"}}, pro_yearly), "401");
  subscribe(PaymentsNamespace::Zentile);
  for (const auto& path : paths)
    EXPECT_EQ(post(path, as_ann, pro_yearly),
              "400 user already has an active subscription plan; use the portal to update the plan");
  EXPECT_EQ(stripe.requests().size(), 2u);
}

TEST_F(ZentileBilling, AVisitorGetsATemporaryAccount) {
  auto response = server.ask("POST", "/v1/stripe_zentile/" + signup, {{"Referer", "https://blog.example"}},
                             R"({"plan":"zentile_max","cadence":"monthly","maybe_referral_username":" Ben "})");
  ASSERT_EQ(response.status, 200) << response.body;
  auto visitor = rows("users", "token").back();
  EXPECT_EQ(rows("users",
                 "is_temporary, email_is_synthetic, password_hash, maybe_signup_method, maybe_feature_flags,"
                 " maybe_referral_url, maybe_referral_partner")
                .back(),
            "1 1 * stripe_checkout studio,video_style_transfer https://blog.example Ben");
  EXPECT_THAT(rows("user_referrals", "invited_user_token, referrer_user_token"), ElementsAre(visitor + " user_ben"));
  EXPECT_THAT(response.body,
              HasSubstr(fmt::format(R"("generated_user":{{"username":"{}","display_name":"{}"}})",
                                    rows("users", "username").back(), rows("users", "display_name").back())));
  auto sent = stripe.last_parameters();
  EXPECT_EQ(sent["line_items[0][price]"], "price_test_max_month");
  EXPECT_EQ(sent["subscription_data[metadata][user_token]"], visitor);
  EXPECT_FALSE(sent.contains("metadata[email]"));

  stripe.answer("POST", "/v1/checkout/sessions", {.status = 500});
  post(signup, signed_out, pro_yearly);
  auto failed = server.ask("POST", "/v1/stripe_zentile/" + signup, {}, pro_yearly);
  EXPECT_EQ(failed.status, 500);
  EXPECT_FALSE(failed.headers.get("Set-Cookie"));
}

TEST_F(ZentileBilling, AVisitorsAccountRecordsThatItCameFromACheckout) {
  std::pair<std::string, std::string> sources[] = {{"https://www.getzentile.example", "zentile_get_s"},
                                                   {"https://zentile.example", "zentile_ai_s"},
                                                   {"https://murmela.example", "murmela"}};
  for (const auto& [origin, source] : sources) {
    post(signup, {{"Origin", origin}}, pro_yearly);
    EXPECT_EQ(rows("users", "maybe_source").back(), source) << origin;
  }
}

TEST_F(ZentileBilling, ThePortalOpensAtTheRequestedTask) {
  subscribe(PaymentsNamespace::Zentile);
  stripe.answer("GET", "/v1/subscriptions/sub_1", {.body = TestSubscription{}.json()});
  const Parameters leads_back{
      {"flow_data[after_completion][type]", "redirect"},
      {"flow_data[after_completion][redirect][return_url]", "http://localhost:7000/portal_closed"}};
  std::pair<std::string, Parameters> flows[] = {
      {"manage_plan", {}},
      {"update_payment_method", {{"flow_data[type]", "payment_method_update"}}},
      {"cancel_plan",
       {{"flow_data[type]", "subscription_cancel"}, {"flow_data[subscription_cancel][subscription]", "sub_1"}}},
      {"switch_plan",
       {{"flow_data[type]", "subscription_update_confirm"},
        {"flow_data[subscription_update_confirm][subscription]", "sub_1"},
        {"flow_data[subscription_update_confirm][items][0][id]", "si_1"},
        {"flow_data[subscription_update_confirm][items][0][price]", "price_test_max_year"},
        {"flow_data[subscription_update_confirm][items][0][quantity]", "1"}}},
  };
  for (const auto& [task, flow] : flows) {
    EXPECT_EQ(post("portal/" + task, signed_out, "{}"), "401");
    EXPECT_EQ(post("portal/" + task, as_ben, "{}"), "400 user has no active subscription");
    EXPECT_EQ(post("portal/" + task, as_ann, R"({"portal_config_id":"x","plan":"zentile_max","cadence":"yearly"})"),
              R"({"success":true,"stripe_portal_url":"https://stripe.example/portal"})");
    EXPECT_EQ(stripe.last_parameters(),
              joined({{{"customer", "cus_plan"}, {"return_url", "http://localhost:7000/portal_closed"}},
                      flow,
                      flow.empty() ? flow : leads_back}));
  }
  EXPECT_EQ(post("portal/switch_plan", as_ann, "{}"), "400 no plan supplied");
  EXPECT_EQ(post("portal/switch_plan", as_ann, R"([null,"zentile_pro",null])"), "400 no cadence supplied");
  execute("UPDATE user_subscriptions SET maybe_stripe_subscription_id = 'sub_gone'");
  EXPECT_EQ(post("portal/switch_plan", as_ann, pro_yearly), "500");
}

TEST_F(ZentileBilling, OneUserCannotExhaustTheRateLimitOfStripe) {
  auto buy = [&](const http::Headers& who) { return post("checkout/credits_pack", who, "{}"); };
  for (int i = 0; i < 30; ++i) EXPECT_EQ(buy(as_ann), "400 no credits pack supplied");
  for (auto path : {"stripe_zentile/checkout/credits_pack", "stripe_zentile/checkout/subscription",
                    "stripe_zentile/user_signup_subscription_checkout", "stripe_zentile/portal/cancel_plan",
                    "stripe_zentile/portal/manage_plan", "stripe_zentile/portal/switch_plan",
                    "stripe_zentile/portal/update_payment_method", "stripe/checkout/create_redirect",
                    "stripe/portal/create_redirect"})
    EXPECT_EQ(ask("POST", path, as_ann, "{}").substr(0, 3), "429") << path;
  for (auto path : {"stripe/checkout/redirect", "stripe/portal/redirect"})
    EXPECT_EQ(ask("GET", path, as_ann).substr(0, 3), "429") << path;
  EXPECT_THAT(ask("GET", "billing/active_subscriptions", as_ann), HasSubstr("true"));
  EXPECT_EQ(buy(as_ben), "400 no credits pack supplied");
}

}  // namespace
