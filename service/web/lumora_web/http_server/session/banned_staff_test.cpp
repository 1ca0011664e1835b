#include <thread>

#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "service/web/lumora_web/testing/staff_test.h"
#include "tests/testing/lock_waits.h"

namespace {

// Everything that Ann owns is private. Rows with "gone" in their token are deleted.
class BannedStaffTest : public StaffTest {
 protected:
  BannedStaffTest() {
    for (std::string name : {"1", "gone"}) {
      Columns state{{"creator_set_visibility", "private"}};
      if (name == "gone") state.emplace_back("mod_deleted_at", utc_now());
      make_media_file(server.db,
                      with_defaults(state, {{"maybe_creator_user_token", ann}, {"maybe_batch_token", "batch_1"}}),
                      MediaFileToken("m_" + name));
      state.emplace_back("creator_user_token", ann);
      server.db.insert("model_weights", with_defaults(state, {{"token", "weight_" + name},
                                                              {"weights_type", "rvc_v2"},
                                                              {"weights_category", "voice_conversion"}}));
      server.db.insert("tts_models", with_defaults(state, {{"token", "TM:" + name}, {"tts_model_type", "vits"}}));
      server.db.insert("vocoder_models",
                       with_defaults(state, {{"token", "vocoder_" + name}, {"vocoder_type", "hifigan"}}));
    }
    server.db.insert("tts_results",
                     {{"token", "TR:1"}, {"maybe_creator_user_token", ann}, {"creator_set_visibility", "hidden"}});
    server.db.insert("comments", {{"token", "comment_1"}, {"user_token", ann}, {"entity_type", "user"}});
    server.db.insert("prompts", {{"token", "prompt_1"}, {"prompt_type", "zentile_app"}});
    server.db.insert("model_categories", {{"token", "CAT:1"},
                                          {"model_type", "tts"},
                                          {"creator_user_token", ann},
                                          {"is_mod_approved", true},
                                          {"can_directly_have_models", true},
                                          {"maybe_mod_comments", "dull"}});
    server.db.insert("characters", {{"token", "character_1"}, {"maybe_creator_user_token", ann}});
  }

  UserToken member(std::string role, bool is_banned) {
    return make_user(server.db, {.role = std::move(role),
                                 .columns = {{"is_banned", is_banned}, {"maybe_feature_flags", "explore_media"}}});
  }
};

// So do staff who act as a colleague, compared with users who aren't banned.
TEST_F(BannedStaffTest, GetTheSameResponsesAsOtherBannedUsers) {
  const auto admin = member("admin", false);
  const auto as_admin = server.signed_in(admin), as_banned_admin = server.signed_in(member("admin", true)),
             as_banned_user = server.signed_in(member("user", true)), as_user = server.signed_in(member("user", false)),
             as_colleague = server.session_cookie(
                 make_session(server.db, admin, {{"maybe_impersonation_user_token", member("mod", false)}}));
  const struct {
    const char *method, *path, *body = "";
  } cases[] = {
      {"GET", "/v1/media_files/list"},
      {"GET", "/v1/media_files/list/user/ann"},
      {"GET", "/v1/media_files/list_v2/user/ann"},
      {"GET", "/v1/media_files/file/m_gone"},
      {"GET", "/v1/media_files/batch?tokens=m_gone"},
      {"GET", "/v1/media_files/batch_gen_redux/batch_1"},
      {"GET", "/v1/weights/list"},
      {"GET", "/v1/weights/by_user/ann"},
      {"GET", "/v1/weights/weight/weight_1"},
      {"GET", "/v1/user/ann/profile"},
      {"GET", "/user/ann/profile"},
      {"GET", "/v1/prompts/prompt_1"},
      {"GET", "/tts/model/TM:gone"},
      {"GET", "/vocoder/list"},
      {"GET", "/vocoder/model/vocoder_1"},
      {"GET", "/category/view/CAT:1"},
      {"POST", "/v1/media_files/rename/m_1", "{}"},
      {"POST", "/v1/media_files/cover_image/m_1", "{}"},
      {"POST", "/v1/media_files/visibility/m_1", "{}"},
      {"POST", "/v1/media_files/file/m_1/update", "{}"},
      {"POST", "/v1/weights/weight/weight_1/cover_image", "{}"},
      {"POST", "/v1/comments/delete/comment_1", "{}"},
      {"POST", "/category/assign/tts", R"({"category_token":"CAT:1","tts_model_token":"TM:1","assign":true})"},
      {"POST", "/tts/model/TM:1/edit", "{}"},
      {"POST", "/tts/model/TM:1/delete", R"({"set_delete":true})"},
      {"POST", "/tts/result/TR:1/edit", "{}"},
      {"DELETE", "/v1/character/character_1"},
      {"DELETE", "/v1/media_files/file/m_1", R"({"set_delete":true})"},
      {"DELETE", "/v1/weights/weight/weight_1", R"({"set_delete":true,"as_mod":true})"},
  };
  for (const auto& [method, path, body] : cases) {
    auto without_powers = ask_at(method, path, as_banned_user, body);
    EXPECT_EQ(ask_at(method, path, as_banned_admin, body), without_powers) << path;
    EXPECT_EQ(ask_at(method, path, as_colleague, body), ask_at(method, path, as_user, body)) << path;
    EXPECT_NE(ask_at(method, path, as_admin, body), without_powers) << path;
  }

  auto proposed =
      post("/category/create", as_banned_admin, R"({"model_type":"tts","idempotency_token":"i","name":"n"})");
  EXPECT_EQ(value(get("/category/view/" + value(proposed, "token")), "is_mod_approved"), "false");

  auto app_state = get("app_state", as_banned_admin);
  for (auto power : {"is_moderator", "can_ban_users", "can_delete_users"})
    EXPECT_EQ(value(app_state, power), "false") << power;
  for (auto kept : {"is_logged_in", "is_banned", "can_use_tts"}) EXPECT_EQ(value(app_state, kept), "true") << kept;
}

TEST_F(BannedStaffTest, CanStillRenameTheirOwnFiles) {
  auto owner = member("admin", true);
  make_media_file(server.db, {{"maybe_creator_user_token", owner}}, MediaFileToken("m_own"));
  EXPECT_EQ(post("media_files/rename/m_own", server.signed_in(owner), "{}"), done);
}

TEST_F(BannedStaffTest, LoseTheirRightsAndImpersonationSessionsAtOnce) {
  // An admin is staff even without this permission. Anyone else isn't, whatever else they may do.
  execute("UPDATE user_roles SET can_ban_users = FALSE WHERE slug = 'admin'");
  server.db.insert("user_roles", {{"slug", "bouncer"}, {"can_ban_users", true}});
  server.db.insert("user_roles", {{"slug", "cleaner"}, {"can_delete_other_users_tts_results", true}});
  for (auto [change, is_staff] : {std::pair("is_banned = TRUE", false),
                                  {"user_deleted_at = NOW()", false},
                                  {"mod_deleted_at = NOW()", false},
                                  {"user_role_slug = 'user'", false},
                                  {"user_role_slug = 'cleaner'", false},
                                  {"user_role_slug = 'admin'", true},
                                  {"user_role_slug = 'bouncer'", true}}) {
    SCOPED_TRACE(change);
    auto staff = member("mod", false);
    auto as_ann = server.session_cookie(make_session(server.db, ann, {{"maybe_impersonation_user_token", staff}}));
    const std::pair<const char*, http::Headers> requests[] = {
        {"moderation/staff_audit_logs/list", server.signed_in(staff)},
        {"api_keys/list", as_ann},
        {"tags/list", as_ann},
        {"characters/session", as_ann},
    };
    for (const auto& [path, session] : requests) EXPECT_NE(get(path, session), "401") << path;
    execute(fmt::format("UPDATE users SET {} WHERE token = '{}'", change, staff));
    for (const auto& [path, session] : requests) EXPECT_EQ(get(path, session) != "401", is_staff) << path;
  }
}

// Each request has been accepted already when the staff member is dismissed, but hasn't changed anything yet.
TEST_F(BannedStaffTest, CannotUndoTheirDismissalAtTheSameMoment) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"is_banned = TRUE", "/moderation/user_bans/manage_ban",
       R"({"username":"mod","is_banned":false,"mod_notes":""})"},
      {"user_role_slug = 'user'", "/moderation/roles/mod/edit", R"({"user_role_slug":"mod"})"},
  };
  for (auto [dismissal, path, body] : cases) {
    SCOPED_TRACE(path);
    auto admin = must(server.db.pool().begin());
    must(mysql_queries::lock_user(admin, mod));
    std::string response;
    std::jthread request([&] { response = post(path, body); });
    wait_for_blocked_statement(server.db);
    must(Transactor(admin).execute(fmt::format("UPDATE users SET {} WHERE token = ?", dismissal), mod));
    must(admin.commit());
    request.join();
    EXPECT_THAT(response, testing::StartsWith("401"));
    EXPECT_THAT(rows("token", fmt::format("users WHERE username = 'mod' AND {}", dismissal)), SizeIs(1));
    execute("UPDATE users SET is_banned = FALSE, user_role_slug = 'mod' WHERE username = 'mod'");
  }
}

}  // namespace
