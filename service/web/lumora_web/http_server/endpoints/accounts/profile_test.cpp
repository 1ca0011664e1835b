/*
 * Tests the profile endpoints through a test server: who sees which state of a profile, when a
 * cached copy is used, and who may change what. The fixture creates the user ann, whose values the
 * expected JSON and rows repeat. Requests go through view and edit, while stored reads her row
 * directly from the database. Several tests change rows with SQL behind the server's back, because
 * only then do a cached and a current answer differ.
 */
#include <gmock/gmock.h>

#include "lib/caching/redis_caching/redis_keys.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"
#include "service/web/lumora_web/testing/test_server.h"

namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class ProfileTest : public testing::Test {
 protected:
  // Each of these roles gets a single permission, so that a test shows which one counts.
  ProfileTest() {
    server.db.insert("user_roles", {{"slug", "editor"}, {"can_edit_other_users_profiles", true}});
    server.db.insert("user_roles", {{"slug", "warden"}, {"can_ban_users", true}});
  }
  http::Response view(std::string_view username, http::Headers headers = {}) {
    return server.ask("GET", fmt::format("/v1/user/{}/profile", username), std::move(headers));
  }
  // Returns the status and the body as one text, such as `200 {"success":true}`, so that one check
  // covers both.
  std::string edit(std::string_view username, std::string body, const http::Headers& headers) {
    auto response = server.ask("POST", fmt::format("/user/{}/edit_profile", username), headers, std::move(body));
    return fmt::format("{} {}", response.status, response.body);
  }
  // CONCAT_WS leaves out NULL values together with their separator: 'a', NULL and 'b' give "a|b".
  // Columns that may be NULL therefore need a COALESCE where their place matters. The row is found
  // by name, so this fails once ann has been renamed.
  std::string stored(std::string_view columns) {
    return must(Transactor(server.db).fetch_one<std::string>(
        fmt::format("SELECT CONCAT_WS('|', {}) FROM users WHERE username = 'ann'", columns)));
  }

  // Must be declared before `ann`, whose initializer already writes to this server's database.
  TestServer server;
  UserToken ann = make_user(server.db, {.username = "ann",
                                        .columns = {{"display_name", "Ann"},
                                                    {"email_gravatar_hash", "hash"},
                                                    {"profile_markdown", "*hi*"},
                                                    {"profile_rendered_html", "<em>hi</em>"},
                                                    {"patreon_username", "patron"},
                                                    {"maybe_mod_comments", "rude"},
                                                    {"maybe_feature_flags", "api_key,studio"},
                                                    {"ip_address_last_update", "10.0.0.1"},
                                                    {"created_at", "2024-05-01 12:00:00"}}});
};

// The order of the requests matters. The first visitor fills the cache, the warden gets a fresh
// answer with more fields, and after the change in the database the second visitor must still get
// the old text without the moderator fields.
TEST_F(ProfileTest, ShowsMoreToStaffThanToOtherUsers) {
  server.db.insert("badges", {{"slug", "early"}, {"title", "Early"}, {"description", "d"}, {"image_url", "i"}});
  server.db.insert("user_badges",
                   {{"user_token", ann}, {"badge_slug", "early"}, {"created_at", "2024-05-02 12:00:00"}});
  // Builds the whole body, so that an added, missing or moved field fails the test. Doubled braces
  // are literal ones for fmt, and {3} is either null or the object with the moderator fields.
  auto shown = [&](std::string_view moderator_fields) {
    auto avatar = default_avatar_from_username("ann");
    return fmt::format(
        R"({{"success":true,"user":{{"user_token":"{0}","core_info":{{"user_token":"{0}","username":"ann",)"
        R"("display_name":"Ann","gravatar_hash":"hash","default_avatar":{{"image_index":{1},"color_index":{2}}}}},)"
        R"("username":"ann","display_name":"Ann","email_gravatar_hash":"hash","default_avatar_index":{1},)"
        R"("default_avatar_color_index":{2},"profile_markdown":"*hi*","profile_rendered_html":"<em>hi</em>",)"
        R"("user_role_slug":"user","disable_gravatar":false,"preferred_tts_result_visibility":"public",)"
        R"("preferred_w2l_result_visibility":"public","discord_username":null,"twitch_username":null,)"
        R"("twitter_username":null,"patreon_username":"patron","github_username":null,"cashapp_username":null,)"
        R"("website_url":null,"badges":[{{"slug":"early","title":"Early","description":"d","image_url":"i",)"
        R"("granted_at":"2024-05-02T12:00:00Z"}}],"created_at":"2024-05-01T12:00:00Z",)"
        R"("maybe_moderator_fields":{3}}}}})",
        ann, avatar.image_index, avatar.color_index, moderator_fields);
  };
  // Collects only the names of the headers, as the measured times differ from run to run.
  auto timings = [](const http::Response& response) {
    std::vector<std::string> names;
    for (const auto& header : response.headers)
      if (header.name.starts_with("x-timing-")) names.push_back(header.name);
    return names;
  };
  // With this header, the response names the steps that were timed. That reveals the cache: a miss
  // lists both queries, a hit only the session checker.
  auto first = view("ann", {{"trace-clocks", "1"}});
  EXPECT_EQ(first.body, shown("null"));
  EXPECT_THAT(timings(first),
              ElementsAre("x-timing-session-checker", "x-timing-profile-query", "x-timing-badges-query"));

  auto by_warden = server.signed_in(make_user(server.db, {.role = "warden"}));
  // The flags are stored as "api_key,studio" but come back in another order, with studio first.
  EXPECT_EQ(view("ann", by_warden).body,
            shown(R"({"is_banned":false,"maybe_mod_comments":"rude","maybe_mod_user_token":null,)"
                  R"("maybe_feature_flags":["studio","api_key"]})"));
  must(Transactor(server.db).execute("UPDATE users SET display_name = 'New'"));  // hidden by the cache for a minute
  auto second = view("ann", {{"trace-clocks", "1"}});
  EXPECT_EQ(second.body, shown("null"));
  EXPECT_THAT(timings(second), ElementsAre("x-timing-session-checker"));
  EXPECT_THAT(timings(view("ann")), IsEmpty());
}

TEST_F(ProfileTest, ThoseWhoMayChangeItSeeTheCurrentValues) {
  auto as_one_of = [&](std::string role) { return server.signed_in(make_user(server.db, {.role = std::move(role)})); };
  // Fills the cache with the old name. Without this, the visitors in the last loop would see the
  // new one as well.
  view("ann");
  must(Transactor(server.db).execute("UPDATE users SET display_name = 'New'"));
  for (const auto& who : {server.signed_in(ann), as_one_of("editor"), as_one_of("warden")})
    EXPECT_THAT(view("ann", who).body, HasSubstr(R"("display_name":"New")"));
  // These requests come after those of the owner and the staff, so they also show that the fresh
  // answers didn't replace the cached one.
  for (const auto& who : {http::Headers(), as_one_of("user")})
    EXPECT_THAT(view("ann", who).body, HasSubstr(R"("display_name":"Ann")"));
}

// An incomplete entry in the cache must count as a miss. Otherwise the profile would be shown
// without the field until the entry expires.
TEST_F(ProfileTest, IgnoresACachedProfileThatLacksAField) {
  view("ann");
  auto key = RedisKeys::user_profile("ann");
  auto kept = must(server.state->redis.command("GET", key)).text().value();
  std::string_view field = R"("patreon_username":"patron",)";
  // The erased text includes the comma, so the entry stays valid JSON and lacks nothing but this
  // field. If the field weren't found, erase would throw and the test would fail.
  must(server.state->redis.command("SET", key, kept.erase(kept.find(field), field.size())));
  EXPECT_THAT(view("ann").body, HasSubstr(field));
}

TEST_F(ProfileTest, OnlyStaffSeeBannedUsers) {
  make_user(server.db, {.username = "banned", .columns = {{"is_banned", true}}});
  auto by_warden = server.signed_in(make_user(server.db, {.role = "warden"}));
  // A name that doesn't exist and a banned user give visitors the same status.
  EXPECT_EQ(view("nobody").status, 404);
  EXPECT_EQ(view("banned").status, 404);
  // This request lies between two by visitors, so the last check also shows that a warden's view
  // doesn't reveal the user to others.
  EXPECT_EQ(view("banned", by_warden).status, 200);
  EXPECT_EQ(view("banned").status, 404);  // from the cache now
}

// The server must not go on using what it remembers of a session after its user has changed. The
// first edit makes it load the session under the old name, and the last one succeeds only if the
// new name is known.
TEST_F(ProfileTest, OwnersCanEditItRightAfterARename) {
  auto by_ann = server.signed_in(ann);
  EXPECT_THAT(edit("ann", "{}", by_ann), testing::StartsWith("200"));
  auto info = [&] { return server.ask("GET", "/v1/session", by_ann).body; };
  // Each entry has the path, the body and a text that the session info must contain after the
  // change but not before. The new username follows from the display name: "Anna" becomes "anna".
  const std::tuple<std::string, std::string, std::string> changes[] = {
      {"edit_username", R"({"display_name":"Anna"})", R"("username":"anna")"},
      {"change_password", R"({"password":"secret","password_confirmation":"secret"})", R"("password_not_set":false)"},
      {"edit_email", R"({"email_address":"a@b.example"})", R"("email_not_confirmed":true)"},
  };
  // Sets the opposite of what the last two changes lead to. Otherwise their texts could be there
  // from the start, and the first check of the round would fail.
  must(Transactor(server.db).execute("UPDATE users SET is_without_password = TRUE, email_confirmed = TRUE"));
  for (const auto& [path, body, shown] : changes) {
    EXPECT_THAT(info(), testing::Not(HasSubstr(shown)));
    EXPECT_EQ(server.ask("POST", "/v1/user/" + path, by_ann, body).status, 200);
    EXPECT_THAT(info(), HasSubstr(shown));
  }
  EXPECT_THAT(edit("anna", "{}", by_ann), testing::StartsWith("200"));
}

TEST_F(ProfileTest, OwnersReplaceTheWholeProfile) {
  auto by_ann = server.signed_in(ann);
  constexpr auto columns =
      "profile_markdown, profile_rendered_html, COALESCE(discord_username, '-'), COALESCE(twitter_username, '-'), "
      "COALESCE(cashapp_username, '-'), COALESCE(website_url, '-'), patreon_username, display_name, "
      "preferred_tts_result_visibility, preferred_w2l_result_visibility, version";
  // Shows how input is tidied: " @ann_b " becomes "ann_b", "$ann" becomes "ann", and a Discord
  // name of spaces becomes NULL, shown as "-". The Patreon and display names are ignored and stay
  // "patron" and "Ann". The visibility that isn't given becomes "hidden".
  EXPECT_EQ(edit("ann",
                 R"({"profile_markdown":" [me](javascript:x) ","discord_username":"  ","patreon_username":"x",)"
                 R"("twitter_username":" @ann_b ","cashapp_username":"$ann","website_url":"ann.example",)"
                 R"("display_name":"x","preferred_tts_result_visibility":"private"})",
                 by_ann),
            R"(200 {"success":true})");
  EXPECT_THAT(stored(columns), testing::MatchesRegex(R"re(\[me\]\(javascript:x\)\|<p>.*me.*</p>.*\|-\|ann_b\|ann\|)re"
                                                     R"re(ann.example\|patron\|Ann\|private\|hidden\|1)re"));
  // The Markdown keeps the link as it was typed, so only the rendered HTML must be free of it.
  EXPECT_THAT(stored("profile_rendered_html"), testing::Not(HasSubstr("javascript")));

  auto before = stored(columns);
  // Each body is paired with the message it must cause. The mixed case in "JavaScript:x" makes
  // sure that the check of the URL doesn't depend on case.
  const std::pair<std::string_view, std::string_view> refused[] = {
      {R"({"twitter_username":"ann"})", "twitter username is too short"},
      {R"({"twitch_username":"a b c d","discord_username":"x"})", "twitch username invalid"},
      {R"({"website_url":"JavaScript:x"})", "website url invalid"},
      {R"({"profile_markdown":"you wetback"})", "profile contains slurs"},
  };
  for (auto [body, why] : refused)
    EXPECT_THAT(edit("ann", std::string(body), by_ann),
                testing::AllOf(testing::StartsWith("400"), HasSubstr(fmt::format(R"("message":"{}")", why))));
  // Both fields are ignored when they contain text, but a wrong type still makes the whole request
  // fail.
  for (auto body : {R"({"display_name":5})", R"({"patreon_username":[]})"})
    EXPECT_THAT(edit("ann", body, by_ann), testing::StartsWith("400 Json deserialize error"));
  // The columns include the version, so this shows that none of the refused requests wrote even a
  // part of its values.
  EXPECT_EQ(stored(columns), before);

  // An array is accepted as well, with the fields taken by position. The "x" in the first and the
  // sixth place change nothing: the display name stays "Ann" and the Patreon name "patron".
  EXPECT_EQ(
      edit("ann", R"(["x","text","discord","twitter","twitch","x","github","cash","site","public","private"])", by_ann),
      R"(200 {"success":true})");
  EXPECT_EQ(stored("display_name, profile_markdown, discord_username, twitter_username, twitch_username, "
                   "patreon_username, github_username, cashapp_username, website_url, preferred_w2l_result_visibility"),
            "Ann|text|discord|twitter|twitch|patron|github|cash|site|private");
  // An empty object is a complete profile too, so the visibilities just set to public and private
  // go back to "hidden".
  EXPECT_EQ(edit("ann", "{}", by_ann), R"(200 {"success":true})");
  EXPECT_EQ(stored("preferred_tts_result_visibility, preferred_w2l_result_visibility"), "hidden|hidden");
}

TEST_F(ProfileTest, OtherUsersNeedPermissionToEditIt) {
  auto by_editor = server.signed_in(make_user(server.db, {.role = "editor"}));
  auto by_ben = server.signed_in(make_user(server.db, {.username = "ben"}));
  auto by_ann = server.signed_in(ann);
  // Visitors and other users are refused, and so is ann herself if the name in the path differs in
  // case. The editor passes the check of permissions and therefore learns that a user doesn't
  // exist.
  EXPECT_EQ(edit("ann", "{}", {}).substr(0, 3), "401");
  EXPECT_EQ(edit("ann", "{}", by_ben).substr(0, 3), "401");
  EXPECT_EQ(edit("ANN", "{}", by_ann).substr(0, 3), "401");
  EXPECT_EQ(edit("nobody", "{}", by_editor).substr(0, 3), "404");
  EXPECT_EQ(edit("ann", R"({"github_username":"ann","preferred_tts_result_visibility":"private"})", by_editor),
            R"(200 {"success":true})");
  // An editor's change is narrower than an owner's. The GitHub name is stored, but the Markdown
  // missing from the request survives, the requested visibility is ignored, and the last IP
  // address remains that of the owner.
  EXPECT_EQ(stored("profile_markdown, github_username, preferred_tts_result_visibility, ip_address_last_update"),
            "*hi*|ann|public|10.0.0.1");

  // Ann's session is cached under her old name, which belongs to another user by now.
  EXPECT_EQ(edit("ann", "{}", by_ann).substr(0, 3), "200");
  EXPECT_EQ(server.ask("GET", "/v1/session", by_ann).status, 200);
  // Renames her with SQL, because a rename through the server would also update the cached
  // session.
  must(Transactor(server.db).execute("UPDATE users SET username = 'anna' WHERE username = 'ann'"));
  make_user(server.db, {.username = "ann", .email_address = "new@example.com", .columns = {{"token", "user_new"}}});
  // The name in the cached session still matches the path, but the row now has another user's
  // token. The name alone must not be enough to edit it.
  EXPECT_EQ(edit("ann", "{}", by_ann).substr(0, 3), "401");
}

}  // namespace
