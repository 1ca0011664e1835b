/*
 * Checks the profile queries through the exact JSON of their results, and the edits through a
 * one-line summary of the stored columns. A second user in the first two tests would reveal a
 * query that reads or updates the wrong row. The last test covers deleted accounts.
 */
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"

#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

// Sets nearly all profile columns to distinct values, so that swapped columns show. A
// disable_gravatar of 2 must still read as true. The visibility of TTS results is left out, so the
// "public" expected below is the default.
const Columns everything = {{"display_name", "Ann"},
                            {"email_gravatar_hash", "hash"},
                            {"profile_markdown", "*hi*"},
                            {"profile_rendered_html", "<i>hi</i>"},
                            {"disable_gravatar", 2},
                            {"is_banned", true},
                            {"discord_username", "discord"},
                            {"twitch_username", "twitch"},
                            {"twitter_username", "twitter"},
                            {"patreon_username", "patreon"},
                            {"github_username", "github"},
                            {"cashapp_username", "cashapp"},
                            {"website_url", "https://example.com"},
                            {"preferred_w2l_result_visibility", "hidden"},
                            {"maybe_mod_comments", "rude"},
                            {"maybe_mod_user_token", "user_mod"},
                            {"maybe_feature_flags", "studio"},
                            {"ip_address_last_update", "10.0.0.1"},
                            {"created_at", "2024-05-01 12:00:00"}};

// The part that both results share, from after user_token up to created_at. It ends with a comma
// because another key follows in each.
constexpr std::string_view public_json =
    R"("username":"ann","display_name":"Ann","email_gravatar_hash":"hash","profile_markdown":"*hi*",)"
    R"("profile_rendered_html":"<i>hi</i>","user_role_slug":"mod","disable_gravatar":true,"is_banned":true,)"
    R"("discord_username":"discord","twitch_username":"twitch","twitter_username":"twitter",)"
    R"("patreon_username":"patreon","github_username":"github","cashapp_username":"cashapp",)"
    R"("website_url":"https://example.com","preferred_tts_result_visibility":"public",)"
    R"("preferred_w2l_result_visibility":"hidden",)";

TEST(UserProfiles, ContainPublicAndModeratorFields) {
  TestDatabase db;
  make_user(db, {.username = "ben"});
  auto ann = make_user(db, {.username = "ann", .role = "mod", .columns = everything});

  auto by_username = must(get_user_profile_by_username(db, "ann"));
  ASSERT_TRUE(by_username);
  auto json = json::write(*by_username);
  // The public fields lie at the top level because the profile is flattened. Doubled braces are
  // fmt's escapes for single ones.
  EXPECT_EQ(json, fmt::format(R"({{"user_token":"{}",{}"created_at":"2024-05-01T12:00:00Z","maybe_moderator_fields":)"
                              R"({{"is_banned":true,"email_address":"ann@example.com","maybe_mod_comments":"rude",)"
                              R"("maybe_mod_user_token":"user_mod","maybe_feature_flags":"studio"}}}})",
                              ann, public_json));
  // Profiles are cached as this JSON, so reading and writing it again must not lose or reorder
  // anything.
  EXPECT_EQ(json::write(json::read<UserProfileResult>(json).value()), json);
  // Without the moderator fields, the key must vanish altogether rather than appear as null, and
  // such JSON must still be readable.
  by_username->maybe_moderator_fields.reset();
  json = json::write(*by_username);
  EXPECT_TRUE(json.ends_with(R"("created_at":"2024-05-01T12:00:00Z"})")) << json;
  EXPECT_FALSE(json::read<UserProfileResult>(json)->maybe_moderator_fields);

  // Here the feature flags stand at the top level, before created_at, and the e-mail address
  // doesn't appear.
  EXPECT_EQ(json::write(must(get_user_profile_by_token(db, ann))),
            fmt::format(R"({{"user_token":"{}",{}"maybe_feature_flags":"studio","created_at":"2024-05-01T12:00:00Z",)"
                        R"("maybe_moderator_fields":{{"is_banned":true,"maybe_mod_comments":"rude",)"
                        R"("maybe_mod_user_token":"user_mod"}}}})",
                        ann, public_json));
}

TEST(UserProfiles, AnEditReplacesEverythingExceptAnAbsentText) {
  TestDatabase db;
  make_user(db, {.username = "ben"});
  auto ann = make_user(db, {.username = "ann", .columns = everything});
  // CONCAT_WS skips NULL arguments, so a cleared link would shift the ones after it. COALESCE
  // writes "-" in its place. The version at the end counts the updates.
  auto stored = [&](std::string_view username) {
    return must(Transactor(db).fetch_one<std::string>(R"(
        SELECT CONCAT_WS(' ', profile_markdown, profile_rendered_html, COALESCE(discord_username, '-'),
          COALESCE(twitter_username, '-'), COALESCE(twitch_username, '-'), COALESCE(github_username, '-'),
          COALESCE(cashapp_username, '-'), COALESCE(website_url, '-'), preferred_tts_result_visibility,
          preferred_w2l_result_visibility, ip_address_last_update, version)
        FROM users
        WHERE username = ?)",
                                                      username));
  };
  auto untouched = stored("ben");
  must(edit_user_profile_as_mod(
      db, ann,
      {.links = {.discord_username = "d", .twitter_username = "t", .github_username = "g", .website_url = "w"}}));
  // No text was given, so "*hi*" and its HTML stay. The Twitch and Cash App names were not given
  // and are cleared, while the visibilities and the IP address are untouched.
  EXPECT_EQ(stored("ann"), "*hi* <i>hi</i> d t - g - w public hidden 10.0.0.1 1");
  must(edit_user_profile_as_account_holder(
      db, ann,
      {.maybe_text = ProfileText{"new", "<p>new</p>"}, .links = {.twitch_username = "t", .cashapp_username = "c"}},
      Visibility::Private, Visibility::Public, "10.0.0.2"));
  // Now the text is replaced, the four links set before are cleared, and the two new ones appear.
  // Both visibilities and the IP address change, and the version goes from 1 to 2.
  EXPECT_EQ(stored("ann"), "new <p>new</p> - - t - c - private public 10.0.0.2 2");
  EXPECT_EQ(stored("ben"), untouched);
}

TEST(UserProfiles, DeletedAccountsHaveNone) {
  TestDatabase db;
  // Each column is set on its own, since either must be enough to hide the profile. The column's
  // name doubles as the username.
  for (const char* deletion : {"user_deleted_at", "mod_deleted_at"}) {
    auto user = make_user(db, {.username = deletion, .columns = {{deletion, "2024-05-01 12:00:00"}}});
    EXPECT_FALSE(must(get_user_profile_by_username(db, deletion)));
    EXPECT_FALSE(must(get_user_profile_by_token(db, user)));
  }
}

}  // namespace
}  // namespace mysql_queries
