/*
 * Compares the JSON of the application state for visitors and for users with roles, plans or a
 * loyalty program. Whole bodies are compared where possible, so adding or moving a field of the
 * reply changes these expectations too. The alert and the forced locale are tested by calling
 * their functions directly, without a server.
 */
#include "service/web/lumora_web/http_server/endpoints/app_state/app_state.h"

#include <gmock/gmock.h>

#include "lib/time/time.h"
#include "service/web/lumora_web/testing/test_server.h"

namespace {

// The beginning that the replies for visitors and users share. It depends on the build_sha that
// both tests set, whose first 8 of 10 characters make up the short form.
const std::string server_info =
    R"({"success":true,"refresh_interval_millis":60000,"server_info":{"build_sha":"0123456789","build_sha_short":)"
    R"("01234567","hostname":"test-host"},"maybe_alert":null,)";

TEST(AppState, ShowsVisitorsTheServerAndTheirLocale) {
  TestServer server;
  server.state->build_sha = "0123456789";
  auto first = server.ask("GET", "/v1/app_state");
  EXPECT_EQ(
      first.body,
      server_info +
          R"("locale":{"full_language_tags":["en"],"language_codes":["en"]},"is_logged_in":false,"is_banned":false,)"
          R"("maybe_user_info":null,"permissions":{"is_moderator":false,"feature_flags":[],)"
          R"("legacy_permission_flags":)" +
          json::write(mysql_queries::RolePermissions{}) + R"(},"maybe_premium":null})");
  // The first reply gives the visitor a cookie. Sending back its name and value, the part before
  // the first semicolon, must not produce another one.
  std::string cookie(*first.headers.get("Set-Cookie"));
  EXPECT_FALSE(
      server.ask("GET", "/v1/app_state", {{"Cookie", cookie.substr(0, cookie.find(';'))}}).headers.get("Set-Cookie"));

  // A session cookie that can't be read is an error for the whole request, and not the same as
  // being signed out. The body is a JSON string, hence the quotes.
  auto forged = server.ask("GET", "/v1/app_state", {{"Cookie", "session=forged"}});
  EXPECT_EQ(forged.status, 500);
  EXPECT_EQ(forged.body, R"("ServerError")");
}

TEST(AppState, ShowsUsersTheirPermissionsAndPlans) {
  TestServer server;
  server.state->build_sha = "0123456789";
  // The flags are stored as "hh,studio" but come back as "studio" and "hh", so the reply does not
  // keep the order of the column.
  auto ann = make_user(
      server.db,
      {.username = "abc",
       .role = "moderator",
       .columns = {{"display_name", "Abc"}, {"email_gravatar_hash", "hash"}, {"maybe_feature_flags", "hh,studio"}}});
  // The role is linked to the user by its slug. This one permission makes is_moderator true in the
  // reply.
  server.db.insert("user_roles", {{"slug", "moderator"}, {"can_ban_users", true}});
  // Both plans expire an hour from now, so they are active during the test. They make the premium
  // a paid one.
  for (auto [account, plan] : {std::pair("zentile", "zentile_pro"), {"murmela", "pro"}})
    server.db.insert("user_subscriptions", {{"user_token", ann},
                                            {"subscription_namespace", account},
                                            {"subscription_product_slug", plan},
                                            {"subscription_expires_at", utc_now() + std::chrono::hours(1)}});
  auto headers = server.signed_in(ann);
  // The invalid entry "!!" is dropped from both lists, while "de-CH" yields the language code
  // "de".
  headers.add("Accept-Language", "de-CH, fr;q=0.5, !!");
  EXPECT_EQ(
      server.ask("GET", "/v1/app_state", headers).body,
      server_info +
          R"("locale":{"full_language_tags":["de-CH","fr"],"language_codes":["de","fr"]},)"
          R"("is_logged_in":true,"is_banned":false,"maybe_user_info":{"user_token":")" +
          ann.text +
          R"(","username":"abc","display_name":"Abc","gravatar_hash":"hash","default_avatar":{"image_index":11,)"
          R"("color_index":4}},"permissions":{"is_moderator":true,"feature_flags":["studio","hh"],)"
          R"("legacy_permission_flags":)" +
          json::write(mysql_queries::RolePermissions{.can_ban_users = true}) +
          R"(},"maybe_premium":{"has_premium":true,"has_free_premium":false,"has_paid_premium":true,)"
          R"("active_subscriptions":[{"namespace":"zentile","product_slug":"zentile_pro"},{"namespace":"murmela",)"
          R"("product_slug":"pro"}],"maybe_loyalty_program":null}})");

  // Ben has a loyalty program and no subscription, which gives him free premium: has_premium is
  // true and has_paid_premium is false.
  auto ben = make_user(server.db, {.columns = {{"maybe_loyalty_program_key", "murmela_contributor"}}});
  EXPECT_THAT(server.ask("GET", "/v1/app_state", server.signed_in(ben)).body, testing::HasSubstr(one_line(R"(
      "maybe_premium":{"has_premium":true,"has_free_premium":true,"has_paid_premium":false,
      "active_subscriptions":[],"maybe_loyalty_program":"murmela_contributor"})")));
}

TEST(AppState, ShowsTheAlertThatOperatorsSet) {
  // The cases show that an unknown category gives no alert by itself, that surrounding spaces
  // don't matter, and that the category is case-sensitive. "Down_For_Maintenance" becomes null
  // while its message "Back soon" is kept.
  struct {
    std::optional<std::string> category, message;
    std::string alert;
  } cases[] = {
      {{}, {}, "null"},
      {"maintenance", {}, "null"},
      {" down_for_maintenance ", {}, R"({"maybe_category":"down_for_maintenance","maybe_message":null})"},
      {"Down_For_Maintenance", " Back soon ", R"({"maybe_category":null,"maybe_message":"Back soon"})"},
      {{}, "  ", R"({"maybe_category":null,"maybe_message":""})"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(
        json::write(get_status_alert({.status_alert_category = c.category, .status_alert_custom_message = c.message})),
        c.alert);
}

TEST(AppState, AForcedLocaleWins) {
  http::Request request;
  // Reads the request anew on each call, so the checks below see the headers added so far.
  auto languages = [&] { return get_user_locale(request).full_language_tags.at(0); };
  request.headers.add("Accept-Language", "fr");
  EXPECT_EQ(languages(), "fr");
  // Header names don't depend on letter case, so this matches "force-locale". The earlier headers
  // stay in the request, which shows that each new source outranks those before it.
  request.headers.add("Force-Locale", "de");
  EXPECT_EQ(languages(), "de");
  request.headers.add("Cookie", "force-locale=ja");
  EXPECT_EQ(languages(), "ja");
}

}  // namespace
