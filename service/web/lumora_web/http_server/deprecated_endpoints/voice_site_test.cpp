/*
 * Sends HTTP requests to a test server and compares the answers as text, with timestamps shown as
 * T and errors shown as their status code. Tests put rows straight into the database or change the
 * server's settings and then ask the endpoints, so each expected JSON text also fixes the order of
 * fields and entries. The third argument of get and post is the caller: ann, ben, a signed-out
 * visitor or a user made for the test. Without it the answers contain the moderator fields, so the
 * default caller counts as staff.
 */
#include "service/web/lumora_web/http_server/common_responses/cover_images.h"
#include "service/web/lumora_web/testing/staff_test.h"

namespace {

using VoiceSiteTest = StaffTest;

// Creates one token more than a user may keep. The oldest must vanish from the list, and the other
// five must appear from the oldest to the newest.
TEST_F(VoiceSiteTest, AUserKeepsTheFiveNewestApiTokens) {
  std::vector<std::string> made;
  // The body is a raw string, so it contains the letter i and not the loop counter. All six bodies
  // are the same, and each request must still return a token of its own.
  for (int i = 0; i < 6; ++i)
    made.push_back(value(post("/api_tokens/create", as_ann, R"({"idempotency_token":"i"})"), "api_token"));
  // The expression must match the whole token: the prefix of 4 characters and 28 digits or
  // capitals, 32 characters in all.
  EXPECT_THAT(made[0], testing::MatchesRegex("API:[0-9A-Z]{28}"));
  auto list = get("/api_tokens/list", as_ann);
  // Skips made[0] and compares made[1] to made[5], in this order.
  EXPECT_THAT(values(list, "api_token"), testing::ElementsAreArray(made.data() + 1, 5));
  EXPECT_THAT(list, Not(HasSubstr("INT_API")));
}

TEST_F(VoiceSiteTest, OnlyItsOwnerChangesAnApiToken) {
  // This one token goes through the whole test, so the order of the steps below matters: it has to
  // exist until ann deletes it.
  auto token = value(post("/api_tokens/create", as_ann, R"({"idempotency_token":"i"})"), "api_token");
  // The doubled braces become single ones in fmt::format. The delete endpoint takes the token from
  // its path and gets an empty body.
  const auto edit = fmt::format(R"({{"api_token":"{}","maybe_short_description":"mine"}})", token),
             remove = "/api_tokens/" + token + "/delete";
  // Another user's token gets the same 404 as a deleted one below, so ben can't learn from the
  // answer that the token exists.
  EXPECT_EQ(post("/api_tokens/edit", as_ben, edit), "404");
  EXPECT_EQ(post(remove, as_ben, ""), "404");
  EXPECT_EQ(post("/api_tokens/edit", as_ann, edit), done);
  // The list ends with the edited token, which shows that ben's failed deletion left it in place.
  EXPECT_THAT(get("/api_tokens/list", as_ann),
              EndsWith(token + R"(","maybe_short_description":"mine","created_at":T,"updated_at":T}]})"));
  EXPECT_EQ(post(remove, as_ann, ""), done);
  // A deleted token counts as missing, so deleting it twice is an error and not a silent success.
  EXPECT_EQ(post(remove, as_ann, ""), "404");

  // A banned user with a valid session is treated like a visitor who isn't signed in. The token is
  // already deleted here, so 401 instead of 404 also shows that the caller is checked before the
  // token is looked up.
  for (const auto& who : {signed_out, server.signed_in(make_user(server.db, {.columns = {{"is_banned", true}}}))}) {
    EXPECT_EQ(post("/api_tokens/create", who, R"({"idempotency_token":"i"})"), "401");
    EXPECT_EQ(post("/api_tokens/edit", who, edit), "401");
    EXPECT_EQ(post(remove, who, ""), "401");
    EXPECT_EQ(get("/api_tokens/list", who), "401");
  }
}

TEST_F(VoiceSiteTest, TheDesignFlagIsACookieThatScriptsOfTheSiteCanRead) {
  // The cookie's domain depends on the Host header. A host below one of site_domains gets that
  // domain with a leading dot, and domain is the fallback.
  server.state->cookie_settings = {.domain = "other.example", .site_domains = {"site.example"}};
  auto enabled = server.ask("GET", "/flags/design_refresh/enable", {{"Host", "api.site.example"}});
  EXPECT_EQ(enabled.body, "cookie enabled");
  // The compared text runs without a gap up to Expires, so an HttpOnly attribute before it would
  // fail the test. Max-Age is in seconds: 20 * 365 * 86400 = 630720000.
  EXPECT_THAT(*enabled.headers.get("Set-Cookie"),
              testing::StartsWith("refresh=true; Secure; Path=/; Domain=.site.example; Max-Age=630720000; Expires="));
  // Changes the settings of the running server, so the next cookie must lack the Secure attribute.
  server.state->cookie_settings.secure = false;
  // This host is the bare domain with a port, and the cookie gets the fallback domain. Disabling
  // stores the value false instead of deleting the cookie.
  auto disabled = server.ask("GET", "/flags/design_refresh/disable", {{"Host", "site.example:443"}});
  EXPECT_EQ(disabled.body, "cookie disabled");
  EXPECT_THAT(*disabled.headers.get("Set-Cookie"),
              testing::StartsWith("refresh=false; Path=/; Domain=other.example; "));
}

TEST_F(VoiceSiteTest, TheAppReportsAndGetsItsNews) {
  // Only the level varies between the reports, so a different status can come from nothing else.
  auto report = [&](const char* level) {
    return post("vc/report_analytics", signed_out,
                fmt::format(R"({{"idempotency_token":"i","program_name":"p","program_installation_uuid":"u",
        "reports":[{{"event_type":"t","event_level":"{}","event_payload":"p","event_timestamp":1}}]}})",
                            level));
  };
  EXPECT_EQ(report("warning"), done);
  // Levels must match a known name exactly; an abbreviation is rejected as bad input.
  EXPECT_EQ(report("warn"), "400");
  // The links in the answers come from these settings. The two addresses differ so that the test
  // notices if an endpoint uses the wrong one.
  server.state->env_config.murmela_website_url = "https://voices.example";
  server.state->env_config.zentile_website_url = "https://main.example";
  EXPECT_THAT(values(get("vc/news", signed_out), "maybe_primary_link"),
              ElementsAre("https://voices.example", "https://voices.example"));
  EXPECT_THAT(values(get("vc/downloads", signed_out), "download_url"),
              ElementsAre("https://voices.example", "https://main.example"));
}

TEST_F(VoiceSiteTest, TheAppsFeaturesDependOnTheUsername) {
  // Pairs of a username and the JSON of the features it gets. "sometime" contains "some" like
  // "awesome" and "time" like "TimeMOST" but gets nothing, so finding these letters anywhere in a
  // name is not enough.
  const std::pair<const char*, const char*> cases[] = {
      {"TimeMOST",
       R"({"key":"no_time_limit","is_enabled":true},{"key":"number_of_downloads_supported","quantity":50})"},
      {"more", R"({"key":"number_of_downloads_supported","quantity":25})"},
      {"awesome", R"({"key":"number_of_downloads_supported","quantity":10})"},
      {"sometime", ""},
  };
  // Makes a new user for each name. An empty features text leaves an empty array in the expected
  // answer.
  for (auto [name, features] : cases)
    EXPECT_EQ(get("vc/features", server.signed_in(make_user(server.db, {.username = name}))),
              fmt::format(R"({{"success":true,"subscriptions":[],"features":[{}]}})", features));
  EXPECT_EQ(get("vc/features", signed_out), R"({"success":true,"subscriptions":[],"features":[]})");
  // A session cookie that can't be accepted is an error, whereas a missing one gives the empty
  // lists above.
  EXPECT_EQ(get("vc/features", {{"Cookie", "session=forged"}}), "500");
  // The subscription ends one day from now, so it is still running when the endpoint reads it.
  server.db.insert("user_subscriptions", {{"user_token", ann},
                                          {"subscription_namespace", "murmela"},
                                          {"subscription_product_slug", "pro"},
                                          {"subscription_expires_at", DateTime(utc_now() + std::chrono::days(1))}});
  EXPECT_THAT(
      get("vc/features", as_ann),
      HasSubstr(
          R"([{"subscription_namespace":"murmela","subscription_product_slug":"pro","subscription_expires_at":T}])"));
}

TEST_F(VoiceSiteTest, TheFeedOmitsDetailsOfUnknownUsers) {
  // No user has the token user_gone. The entry must stay in the feed with its token, while all
  // details of the user are null.
  server.db.insert("firehose_entries",
                   {{"token", "e1"}, {"event_type", "a"}, {"maybe_target_user_token", "user_gone"}});
  server.db.insert(
      "firehose_entries",
      {{"token", "e2"}, {"event_type", "b"}, {"maybe_target_user_token", ann}, {"maybe_target_entity_token", "TM:1"}});
  // The indexes depend on the username, so the test computes them instead of repeating numbers.
  auto avatar = default_avatar_from_username("ann");
  // The feed starts with the newest entry, so e2 comes before e1. The details of a known user
  // appear twice, in the nested object and in the flat fields, and both must agree.
  EXPECT_EQ(get("/events", signed_out), one_line(fmt::format(R"(
      {{"success":true,"events":[{{"event_token":"e2","event_type":"b","maybe_target_user_info":{{
      "user_token":"user_ann","username":"ann","display_name":"Ms ann","gravatar_hash":"hash_ann",
      "default_avatar_index":{},"default_avatar_color_index":{}}},"maybe_target_user_token":"user_ann",
      "maybe_target_username":"ann","maybe_target_display_name":"Ms ann","maybe_target_user_gravatar_hash":"hash_ann",
      "maybe_target_entity_token":"TM:1","created_at":T,"updated_at":T}},
      {{"event_token":"e1","event_type":"a","maybe_target_user_info":null,"maybe_target_user_token":"user_gone",
      "maybe_target_username":null,"maybe_target_display_name":null,"maybe_target_user_gravatar_hash":null,
      "maybe_target_entity_token":null,"created_at":T,"updated_at":T}}]}})",
                                                             avatar.image_index, avatar.color_index)));
}

TEST_F(VoiceSiteTest, OnlyStaffSeeTheModerationOfVocoders) {
  // Inserts a private vocoder of ann. The columns passed in are added to the common ones, so each
  // call names only what is special about its row.
  auto vocoder = [&](const char* token, Columns columns) {
    server.db.insert("vocoder_models", with_defaults(std::move(columns), {{"token", token},
                                                                          {"vocoder_type", "hifigan"},
                                                                          {"title", "Clear"},
                                                                          {"description_markdown", "md"},
                                                                          {"description_rendered_html", "html"},
                                                                          {"creator_user_token", ann},
                                                                          {"creator_set_visibility", "private"},
                                                                          {"creator_ip_address_creation", "first"},
                                                                          {"creator_ip_address_last_update", "last"}}));
  };
  vocoder("live", {{"is_mod_author_editing_locked", true}});
  vocoder("gone", {{"user_deleted_at", utc_now()}});
  // The owner may read the private vocoder. The whole answer is compared, so it would fail if
  // moderator_fields appeared, even though this row is locked.
  EXPECT_EQ(get("/vocoder/model/live", as_ann), one_line(R"(
      {"success":true,"vocoder":{"vocoder_token":"live","vocoder_type":"hifigan","title":"Clear",
      "description_markdown":"md","description_rendered_html":"html","is_staff_recommended":false,
      "creator_user_token":"user_ann","creator_username":"ann","creator_display_name":"Ms ann",
      "creator_gravatar_hash":"hash_ann","creator_set_visibility":"private","created_at":T,"updated_at":T}})"));
  // The creator's own deletion hides the vocoder from the creator too, while staff can still open
  // it and see when it was deleted.
  EXPECT_EQ(get("/vocoder/model/gone", as_ann), "404");
  EXPECT_THAT(get("/vocoder/model/gone"), EndsWith(one_line(R"(
      "moderator_fields":{"creator_is_banned":false,"creator_ip_address_creation":"first",
      "creator_ip_address_last_update":"last","is_mod_disabled_from_public_use":false,
      "is_mod_disabled_from_author_use":false,"is_mod_author_editing_locked":false,"user_deleted_at":T,
      "mod_deleted_at":null}}})")));

  // Stops before the brace that closes the vocoder, so that the staff's answer can continue with
  // moderator_fields and the public one can close at once.
  const auto listed = one_line(R"(
      {"success":true,"vocoders":[{"vocoder_token":"live","vocoder_type":"hifigan","title":"Clear",
      "is_staff_recommended":false,"creator_user_token":"user_ann","creator_username":"ann",
      "creator_display_name":"Ms ann","creator_gravatar_hash":"hash_ann","created_at":T,"updated_at":T)");
  EXPECT_EQ(get("/vocoder/list", signed_out), listed + "}]}");
  // Even the staff's list omits the deleted vocoder. Its moderator_fields are shorter than those
  // of a single vocoder: they lack the ban and the IP addresses.
  EXPECT_EQ(get("/vocoder/list"), listed + one_line(R"(
      ,"moderator_fields":{"is_mod_disabled_from_public_use":false,"is_mod_disabled_from_author_use":false,
      "is_mod_author_editing_locked":true,"user_deleted_at":null,"mod_deleted_at":null}}]})"));
}

}  // namespace
