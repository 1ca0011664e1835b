/*
 * Checks sessions and the other credentials against a test database: which ones lead to a user,
 * what the record contains, how long new sessions last and how they end. Most tests insert rows
 * with make_user and make_session, changing one column at a time, and then look the user up
 * through the public functions. The tests of creation call the functions that create sessions and
 * read the stored rows with plain SQL.
 */
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "lib/time/time.h"
#include "schema/database/mysql_queries/stored_credential.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

// Each test gets a new fixture. The helper and the database are shared by the tests on web
// sessions and credentials.
class UserSessionsTest : public testing::Test {
 protected:
  // Empty if the token has no live session or the account is deleted. A banned user is still
  // returned.
  std::optional<SessionUserRecord> find(const UserSessionToken& session) {
    return must(get_user_session_by_token(db, session.text));
  }
  TestDatabase db;
};

TEST_F(UserSessionsTest, FindsTheUserWithTheRightsOfTheRole) {
  // A second user with another role and a live session, so that a query that ignored the token or
  // joined the wrong role could return the wrong record.
  make_session(db, make_user(db, {.username = "other", .role = "admin"}));
  // can_use_tts is 2 to show that any nonzero number is read as true. The flags left out here must
  // come back as false.
  db.insert("user_roles", {{"slug", "helper"}, {"can_use_tts", 2}, {"can_ban_users", 1}});
  // Ann is banned on purpose: the lookup must still find her and report is_banned, because
  // rejecting her is the caller's task.
  auto ann = make_user(db, {.username = "ann",
                            .role = "helper",
                            .columns = {{"display_name", "Ann"},
                                        {"email_confirmed", true},
                                        {"is_banned", true},
                                        {"preferred_w2l_result_visibility", "private"},
                                        {"auto_play_audio_preference", 2},
                                        {"maybe_feature_flags", "hh"}}});

  auto user = find(make_session(db, ann));
  ASSERT_TRUE(user);
  // Compares the whole JSON text, since sessions are cached in this form: a renamed, moved or
  // missing field shows up here. The audio preference 2 becomes true, and columns without a value
  // become null. The gravatar hash is taken from the record itself, so its value isn't checked.
  EXPECT_EQ(json::write(*user),
            R"({"user_token":")" + ann.text +
                R"(","username":"ann","display_name":"Ann","email_address":"ann@example.com","email_gravatar_hash":")" +
                user->email_gravatar_hash +
                R"(","email_confirmed":true,"email_confirmed_by_google":false,"email_is_synthetic":false,)"
                R"("is_without_password":false,"username_is_not_customized":false,"maybe_stripe_customer_id":null,)"
                R"("maybe_loyalty_program_key":null,"disable_gravatar":false,"auto_play_audio_preference":true,)"
                R"("preferred_tts_result_visibility":"public","preferred_w2l_result_visibility":"private",)"
                R"("auto_play_video_preference":null,"maybe_feature_flags":"hh","can_access_studio":false,)"
                R"("user_role_slug":"helper","is_banned":true,"is_impersonated":false,)"
                R"("can_use_tts":true,"can_use_w2l":false,)"
                R"("can_delete_own_tts_results":false,"can_delete_own_w2l_results":false,)"
                R"("can_delete_own_account":false,"can_upload_tts_models":false,"can_upload_w2l_templates":false,)"
                R"("can_delete_own_tts_models":false,)"
                R"("can_delete_own_w2l_templates":false,"can_approve_w2l_templates":false,)"
                R"("can_edit_other_users_profiles":false,"can_edit_other_users_tts_models":false,)"
                R"("can_edit_other_users_w2l_templates":false,"can_delete_other_users_tts_models":false,)"
                R"("can_delete_other_users_tts_results":false,"can_delete_other_users_w2l_templates":false,)"
                R"("can_delete_other_users_w2l_results":false,"can_ban_users":true,"can_delete_users":false})");
  // A record read back from the cache must be the same as the one written, including the flattened
  // permissions.
  EXPECT_EQ(json::write(json::read<SessionUserRecord>(json::write(*user)).value()), json::write(*user));
}

TEST_F(UserSessionsTest, UnknownRoleAllowsNothing) {
  // No row in user_roles has this slug. The user must still be found, with each permission false
  // through COALESCE instead of an error about NULL.
  auto user = find(make_session(db, make_user(db, {.role = "gone"})));
  ASSERT_TRUE(user);
  EXPECT_FALSE(user->permissions.can_use_tts);
}

TEST_F(UserSessionsTest, OnlyLiveSessionsOfLiveAccountsCount) {
  auto user = make_user(db);
  // One second back is enough, because a session is live only while expires_at is later than
  // NOW().
  auto past = utc_now() - std::chrono::seconds(1);
  // The plain session shows that the user and the defaults are fine, so each failure below comes
  // from the one column that was changed.
  EXPECT_TRUE(find(make_session(db, user)));
  EXPECT_FALSE(find(make_session(db, user, {{"deleted_at", past}})));
  EXPECT_FALSE(find(make_session(db, user, {{"expires_at", past}})));
  // The session itself is live in this case and the next, but its account was deleted, once by the
  // user and once by a moderator.
  EXPECT_FALSE(find(make_session(db, make_user(db, {.columns = {{"user_deleted_at", past}}}))));
  EXPECT_FALSE(find(make_session(db, make_user(db, {.columns = {{"mod_deleted_at", past}}}))));
  EXPECT_FALSE(find(UserSessionToken("session_none")));
}

TEST_F(UserSessionsTest, SettingOrFlagOpensTheStudio) {
  struct Case {
    bool setting;
    std::optional<std::string> flags;
    bool may_enter;
  };
  // The setting alone is enough, and so is the flag in a list with other flags. Flags are compared
  // as whole words with their case, so neither "Studio" nor "studios" opens the studio.
  for (const Case& c :
       {Case{true, std::nullopt, true}, Case{false, "explore_media, studio", true},
        Case{false, "explore_media, Studio", false}, Case{false, "studios", false}, Case{false, std::nullopt, false}}) {
    // The function reads just these two fields, so the record needs no database and the others
    // keep their defaults.
    SessionUserRecord user{.maybe_feature_flags = c.flags, .can_access_studio = c.setting};
    EXPECT_EQ(can_access_studio(user), c.may_enter) << c.flags.value_or("none");
  }
}

TEST_F(UserSessionsTest, NewSessionsLastAYear) {
  auto user = make_user(db);
  // Leaves out the creation type, so the default has to be stored, which the query below expects
  // as direct_login.
  auto first = must(create_user_session(db, user, "10.0.0.1"));
  auto second = must(create_user_session(db, user, "10.0.0.2", UserWebSessionCreationType::DeviceApproval));
  EXPECT_EQ(find(first)->user_token, user);
  EXPECT_EQ(find(second)->user_token, user);
  // Measures the lifetime from created_at instead of the test's own clock, so the result doesn't
  // depend on how long the test takes. The pairs tie each address to its creation type, and a
  // count of 2 means that both rows match.
  auto rows = must(Transactor(db).fetch_one<int>(R"(
      SELECT COUNT(*)
      FROM user_sessions
      WHERE expires_at = created_at + INTERVAL 1 YEAR
        AND (ip_address_creation, maybe_creation_type)
          IN (('10.0.0.1', 'direct_login'), ('10.0.0.2', 'device_approval')))"));
  EXPECT_EQ(rows, 2);
}

TEST_F(UserSessionsTest, ImpersonationSessionsLastAnHour) {
  // The moderator has to be a real account with a staff role. Otherwise the live-session condition
  // would reject the session, and find() below would return nothing.
  auto ann = make_user(db), moderator = make_user(db, {.role = "mod"});
  auto session = must(create_impersonation_session(db, ann, moderator, "10.0.0.1"));
  // The session leads to ann and not to the moderator who opened it.
  EXPECT_EQ(find(session)->user_token, ann);
  // The table has just this one session, so the query needs no condition. It joins impersonator,
  // type, address and lifetime in minutes into one string.
  EXPECT_EQ(must(Transactor(db).fetch_one<std::string>(R"(
      SELECT CONCAT_WS(' ', maybe_impersonation_user_token, maybe_creation_type, ip_address_creation,
        TIMESTAMPDIFF(MINUTE, created_at, expires_at))
      FROM user_sessions)")),
            fmt::format("{} impersonation 10.0.0.1 60", moderator));
}

TEST_F(UserSessionsTest, ASessionEndsOnce) {
  auto user = make_user(db);
  // One session to end, one that must stay live, and one that ended long ago. The first two belong
  // to the same user, which shows that ending a session doesn't sign the user out elsewhere.
  auto ended = make_session(db, user), other = make_session(db, user),
       long_ended = make_session(db, user, {{"deleted_at", "2024-05-01 12:00:00"}});
  must(delete_user_session(db, ended.text));
  // Ending it again must not move its end to now. The count of 1 at the end shows that the old
  // time is still there.
  must(delete_user_session(db, long_ended.text));
  EXPECT_FALSE(find(ended));
  EXPECT_TRUE(find(other));
  EXPECT_EQ(must(Transactor(db).fetch_one<int>(
                "SELECT COUNT(*) FROM user_sessions WHERE deleted_at = '2024-05-01 12:00:00'")),
            1);
}

TEST_F(UserSessionsTest, OnlyLiveSessionsOfDevicesCountAsRedeemed) {
  auto past = utc_now() - std::chrono::seconds(1);
  auto ann = make_user(db, {.username = "ann"});
  // Columns to change in the session and in its user. is_found defaults to false, so only the
  // first case, which changes nothing, sets it.
  struct Case {
    Columns session, user;
    bool is_found = false;
  };
  // Each later case spoils one thing: the creation type, the end, the expiry, an impersonator, a
  // ban or one of the two deletions. Unlike get_user_session_by_token, this lookup has to reject
  // banned users.
  for (const Case& c :
       {Case{{}, {}, true}, Case{{{"maybe_creation_type", "direct_login"}}, {}}, Case{{{"deleted_at", past}}, {}},
        Case{{{"expires_at", past}}, {}}, Case{{{"maybe_impersonation_user_token", "user_mod"}}, {}},
        Case{{}, {{"is_banned", true}}}, Case{{}, {{"user_deleted_at", past}}}, Case{{}, {{"mod_deleted_at", past}}}}) {
    auto user = make_user(db, {.columns = c.user});
    // The case's own columns win over the default, so the direct_login case keeps its type and the
    // others count as device approvals.
    auto token = make_session(db, user, with_defaults(c.session, {{"maybe_creation_type", "device_approval"}}));
    // find_redeemed_session takes the row's id, but make_session returns only the token.
    auto id = must(Transactor(db).fetch_one<uint64_t>("SELECT id FROM user_sessions WHERE token = ?", token));
    auto found = must(find_redeemed_session(db, id, user.text));
    // The message names the changed session column. It is empty if the case changes only the user,
    // or nothing.
    ASSERT_EQ(found.has_value(), c.is_found) << (c.session.empty() ? "" : c.session[0].first);
    if (found) { EXPECT_EQ(found->token, token.text); }
    // The id is right but the user is wrong, so nothing may be found, even in the case where the
    // session is valid.
    EXPECT_FALSE(must(find_redeemed_session(db, id, ann.text)));
    // The session was just created, so the next id isn't in use yet.
    EXPECT_FALSE(must(find_redeemed_session(db, id + 1, user.text)));
  }
}

TEST_F(UserSessionsTest, EveryCredentialLeadsToItsOwner) {
  auto past = utc_now() - std::chrono::seconds(1), later = utc_now() + std::chrono::hours(1);
  db.insert("user_roles", {{"slug", "helper"}, {"can_ban_users", 1}});
  // Ann is banned and may ban users. Both facts have to come through with each of the three
  // credentials.
  auto ann = make_user(
      db, {.username = "ann", .role = "helper", .columns = {{"is_banned", true}, {"maybe_feature_flags", "api_key"}}});
  // A role without a row in user_roles, for the last check.
  auto ben = make_user(db, {.username = "ben", .role = "gone"});
  auto gone = make_user(db, {.columns = {{"user_deleted_at", past}}});
  auto removed = make_user(db, {.columns = {{"mod_deleted_at", past}}});
  // Stores the converted key, as the lookup expects, while the tests present the plain one. The
  // row's token is built from the key's name, so the expected record can name it.
  auto insert_key = [&](std::string_view key, const UserToken& owner, Columns columns = {}) {
    columns.insert(
        columns.end(),
        {{"token", "key_of_" + std::string(key)}, {"api_key", stored_credential(key)}, {"owner_user_token", owner}});
    db.insert("api_keys", columns);
  };
  insert_key("anns", ann);
  insert_key("revoked", ann, {{"maybe_deleted_at", past}});
  insert_key("of gone", gone);
  insert_key("of removed", removed);
  // The columns given by a call win over the defaults, so a session can get another owner than
  // ann.
  auto insert_mcp = [&](std::string_view secret, DateTime expires_at, Columns columns = {}) {
    db.insert("mcp_sessions", with_defaults(std::move(columns), {{"token", "mcp_of_" + std::string(secret)},
                                                                 {"private_session_token", stored_credential(secret)},
                                                                 {"user_token", ann},
                                                                 {"expires_at", expires_at}}));
  };
  insert_mcp("editor", later);
  insert_mcp("old", past);
  insert_mcp("ended", later, {{"maybe_deleted_at", past}});
  insert_mcp("of gone", later, {{"user_token", gone}});
  insert_mcp("of removed", later, {{"user_token", removed}});
  // These two sessions differ only in the state of the API key they belong to. Revoking a key must
  // also end the MCP sessions tied to it, while a key that still works leaves its session live.
  insert_mcp("of key", later, {{"maybe_api_key_token", "key_of_anns"}});
  insert_mcp("of revoked key", later, {{"maybe_api_key_token", "key_of_revoked"}});

  auto by_key = [&](const char* key) { return must(get_api_or_web_session_user_by_api_key(db, key)); };
  auto by_mcp = [&](const char* secret) {
    return must(get_api_or_web_session_user_by_mcp_private_session_token(db, secret));
  };
  auto by_session = [&](const UserSessionToken& session) {
    return must(get_api_or_web_session_user_by_session_token(db, session.text));
  };
  // The record is the same for all credentials except for its last two fields, which the caller
  // passes as text. Doubled braces stand for single ones in the output.
  auto expected = [&](std::string_view credentials) {
    return fmt::format(
        "Some(ApiOrWebSessionUserRecord {{ user_token: {}, username: \"ann\", display_name: \"Ms ann\", "
        "email_address: \"ann@example.com\", user_role_slug: \"helper\", is_banned: true, can_ban_users: true, "
        "maybe_feature_flags: Some(\"api_key\"), {} }})",
        debug(ann), credentials);
  };
  // Only the field for the presented kind of credential is set, and a web session sets neither.
  // The callers can tell from this how the user signed in.
  EXPECT_EQ(debug(by_key("anns")),
            expected("maybe_api_key_token: Some(ApiKeyToken(\"key_of_anns\")), maybe_mcp_session_token: None"));
  EXPECT_EQ(debug(by_mcp("editor")),
            expected("maybe_api_key_token: None, maybe_mcp_session_token: Some(McpSessionToken(\"mcp_of_editor\"))"));
  EXPECT_EQ(debug(by_session(make_session(db, ann))),
            expected("maybe_api_key_token: None, maybe_mcp_session_token: None"));

  // A revoked key, keys of the two deleted accounts and a key that doesn't exist.
  for (const char* key : {"revoked", "of gone", "of removed", "none"}) EXPECT_FALSE(by_key(key)) << key;
  // Shows that being tied to a key is no reason for rejection, so "of revoked key" below fails
  // because of the revocation.
  EXPECT_TRUE(by_mcp("of key"));
  // Expired, ended, owned by a deleted account, tied to a revoked key, or unknown.
  for (const char* secret : {"old", "ended", "of gone", "of removed", "of revoked key", "none"})
    EXPECT_FALSE(by_mcp(secret)) << secret;
  EXPECT_FALSE(by_session(make_session(db, ann, {{"expires_at", past}})));
  EXPECT_FALSE(by_session(make_session(db, ann, {{"deleted_at", past}})));
  // The sessions are live here and in the next line, so it is the deleted account that makes the
  // lookup fail.
  EXPECT_FALSE(by_session(make_session(db, gone)));
  EXPECT_FALSE(by_session(make_session(db, removed)));
  // Ben is found although his role is unknown, and he gets no right to ban.
  EXPECT_FALSE(by_session(make_session(db, ben))->can_ban_users);
}

}  // namespace
}  // namespace mysql_queries
