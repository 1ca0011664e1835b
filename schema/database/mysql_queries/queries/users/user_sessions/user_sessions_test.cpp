#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "lib/time/time.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

class UserSessionsTest : public testing::Test {
 protected:
  std::optional<SessionUserRecord> find(const UserSessionToken& session) {
    return must(get_user_session_by_token(db, session.text));
  }
  TestDatabase db;
};

TEST_F(UserSessionsTest, FindsTheUserWithTheRightsOfTheRole) {
  make_session(db, make_user(db, {.username = "other", .role = "admin"}));
  db.insert("user_roles", {{"slug", "helper"}, {"can_use_tts", 2}, {"can_ban_users", 1}});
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
  EXPECT_EQ(json::write(*user),
            R"({"user_token":")" + ann.text +
                R"(","username":"ann","display_name":"Ann","email_address":"ann@example.com","email_gravatar_hash":")" +
                user->email_gravatar_hash +
                R"(","email_confirmed":true,"email_confirmed_by_google":false,"email_is_synthetic":false,)"
                R"("is_without_password":false,"username_is_not_customized":false,"maybe_stripe_customer_id":null,)"
                R"("maybe_loyalty_program_key":null,"disable_gravatar":false,"auto_play_audio_preference":true,)"
                R"("preferred_tts_result_visibility":"public","preferred_w2l_result_visibility":"private",)"
                R"("auto_play_video_preference":null,"maybe_feature_flags":"hh","can_access_studio":false,)"
                R"("user_role_slug":"helper","is_banned":true,"can_use_tts":true,"can_use_w2l":false,)"
                R"("can_delete_own_tts_results":false,"can_delete_own_w2l_results":false,)"
                R"("can_delete_own_account":false,"can_upload_tts_models":false,"can_upload_w2l_templates":false,)"
                R"("can_delete_own_tts_models":false,)"
                R"("can_delete_own_w2l_templates":false,"can_approve_w2l_templates":false,)"
                R"("can_edit_other_users_profiles":false,"can_edit_other_users_tts_models":false,)"
                R"("can_edit_other_users_w2l_templates":false,"can_delete_other_users_tts_models":false,)"
                R"("can_delete_other_users_tts_results":false,"can_delete_other_users_w2l_templates":false,)"
                R"("can_delete_other_users_w2l_results":false,"can_ban_users":true,"can_delete_users":false})");
  EXPECT_EQ(json::write(json::read<SessionUserRecord>(json::write(*user)).value()), json::write(*user));
}

TEST_F(UserSessionsTest, UnknownRoleAllowsNothing) {
  auto user = find(make_session(db, make_user(db, {.role = "gone"})));
  ASSERT_TRUE(user);
  EXPECT_FALSE(user->permissions.can_use_tts);
}

TEST_F(UserSessionsTest, OnlyLiveSessionsOfLiveAccountsCount) {
  auto user = make_user(db);
  auto past = utc_now() - std::chrono::seconds(1);
  EXPECT_TRUE(find(make_session(db, user)));
  EXPECT_FALSE(find(make_session(db, user, {{"deleted_at", past}})));
  EXPECT_FALSE(find(make_session(db, user, {{"expires_at", past}})));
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
  for (const Case& c :
       {Case{true, std::nullopt, true}, Case{false, "explore_media, studio", true},
        Case{false, "explore_media, Studio", false}, Case{false, "studios", false}, Case{false, std::nullopt, false}}) {
    SessionUserRecord user{.maybe_feature_flags = c.flags, .can_access_studio = c.setting};
    EXPECT_EQ(can_access_studio(user), c.may_enter) << c.flags.value_or("none");
  }
}

TEST_F(UserSessionsTest, NewSessionsLastAYear) {
  auto user = make_user(db);
  auto first = must(create_user_session(db, user, "10.0.0.1"));
  auto second = must(create_user_session(db, user, "10.0.0.2", UserWebSessionCreationType::DeviceApproval));
  EXPECT_EQ(find(first)->user_token, user);
  EXPECT_EQ(find(second)->user_token, user);
  auto rows = must(Transactor(db).fetch_one<int>(R"(
      SELECT COUNT(*)
      FROM user_sessions
      WHERE expires_at = created_at + INTERVAL 1 YEAR
        AND (ip_address_creation, maybe_creation_type)
          IN (('10.0.0.1', 'direct_login'), ('10.0.0.2', 'device_approval')))"));
  EXPECT_EQ(rows, 2);
}

}  // namespace
}  // namespace mysql_queries
