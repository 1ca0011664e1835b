#include <gmock/gmock.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

class EditMediaFileTest : public testing::Test {
 protected:
  // Returns the response's status and message, or only the status if there is no message.
  std::string ask(std::string method, const std::string& path, const http::Headers& headers, std::string body) {
    auto response = server.ask(std::move(method), "/v1/media_files/" + path, headers, std::move(body));
    if (response.status == 200) return response.body == R"({"success":true})" ? "200" : response.body;
    auto message = response.body.find(R"("message":")");
    auto text = message == std::string::npos ? "" : " " + response.body.substr(message + 11);
    return fmt::format("{}{}", response.status, text.substr(0, text.find('"')));
  }
  // Returns a column of the file "m_1", with "-" for NULL.
  std::string column(std::string_view name) {
    return must(Transactor(server.db).fetch_one<std::string>(
        fmt::format("SELECT IFNULL(CAST({} AS CHAR), '-') FROM media_files WHERE token = 'm_1'", name)));
  }
  void set(std::string_view change) {
    must(Transactor(server.db).execute(fmt::format("UPDATE media_files SET {} WHERE token = 'm_1'", change)));
  }
  http::Headers user(std::string name, std::string role = "user", bool is_banned = false) {
    return server.signed_in(make_user(
        server.db, {.username = std::move(name), .role = std::move(role), .columns = {{"is_banned", is_banned}}}));
  }

  TestServer server;
  const http::Headers ann = user("ann"), ben = user("ben"), mod = user("mod", "mod");
  const MediaFileToken file = make_media_file(
      server.db, {{"maybe_creator_user_token", "user_ann"}, {"maybe_title", "Old"}}, MediaFileToken("m_1"));
};

TEST_F(EditMediaFileTest, ChangesOneField) {
  make_media_file(server.db, {{"media_type", "mp4"}}, MediaFileToken("m_video"));
  make_media_file(server.db, {{"media_type", "webp"}}, MediaFileToken("m_cover"));
  make_media_file(server.db, {{"user_deleted_at", "2024-01-01"}}, MediaFileToken("m_gone"));
  const std::string category = "engine_category/m_1", animation = "animation_type/m_1", cover = "cover_image/m_1";
  struct {
    std::string path, before, body, answer, column, after;
  } cases[] = {
      {"rename/m_1", "", R"({"name":" New name\u3000"})", "200", "maybe_title", "New name"},
      {"rename/m_1", "", R"({"name":"  "})", "200", "maybe_title", "-"},
      {"visibility/m_1", "", R"({"creator_set_visibility":"hidden"})", "200", "creator_set_visibility", "hidden"},
      {"visibility/m_1", "", R"({"creator_set_visibility":"Public"})", "400 bad record visibility",
       "creator_set_visibility", "hidden"},
      {"file/m_1/update", "maybe_mod_user_token = 'user_mod'", "{}", "200",
       "CONCAT(creator_set_visibility, IFNULL(maybe_mod_user_token, ''))", "public"},
      {cover, "", R"({"cover_image_media_file_token":"m_cover"})", "200", "maybe_cover_image_media_file_token",
       "m_cover"},
      {cover, "", R"({"cover_image_media_file_token":"m_video"})", "400 Invalid media file token.",
       "maybe_cover_image_media_file_token", "m_cover"},
      {cover, "", R"({"cover_image_media_file_token":"m_gone"})", "404", "maybe_cover_image_media_file_token",
       "m_cover"},
      {cover, "", R"({"cover_image_media_file_token":" "})", "200", "maybe_cover_image_media_file_token", "-"},
      {category, "", R"({"engine_category":"object"})", "400 No engine category on existing object",
       "maybe_engine_category", "-"},
      {category, "maybe_engine_category = 'object'", R"({"engine_category":"skybox"})", "200", "maybe_engine_category",
       "skybox"},
      {category, "", R"({"engine_category":"scene"})", "400 Invalid engine category: scene", "maybe_engine_category",
       "skybox"},
      {category, "maybe_engine_category = 'character'", R"({"engine_category":"object"})",
       "400 Invalid engine category on existing object: character", "maybe_engine_category", "character"},
      {category, "", "{}", "400", "maybe_engine_category", "character"},
      {animation, "", R"({"maybe_animation_type":"mixamo"})", "200", "maybe_animation_type", "mixamo"},
      {animation, "", "{}", "200", "maybe_animation_type", "-"},
      {animation, "maybe_engine_category = 'expression'", R"({"maybe_animation_type":"ar_kit"})", "200",
       "maybe_animation_type", "ar_kit"},
      {animation, "", R"({"maybe_animation_type":null})", "400 animation type can only be cleared for character types",
       "maybe_animation_type", "ar_kit"},
      {animation, "maybe_engine_category = 'scene'", "{}",
       "400 this media file engine category does not support animation", "maybe_animation_type", "ar_kit"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path + " " + c.body);
    if (!c.before.empty()) set(c.before);
    EXPECT_EQ(ask("POST", c.path, ann, c.body), c.answer);
    EXPECT_EQ(column(c.column), c.after);
  }
}

TEST_F(EditMediaFileTest, IsForCreatorsAndModerators) {
  struct Endpoint {
    std::string path, body;
    std::optional<std::string> engine_category = {};  // the file must have it for this change
  } endpoints[] = {{"rename/{}", R"({"name":"New"})"},
                   {"visibility/{}", R"({"creator_set_visibility":"hidden"})"},
                   {"file/{}/update", R"({"creator_set_visibility":"private"})"},
                   {"cover_image/{}", R"({"cover_image_media_file_token":"m_banned"})"},
                   {"engine_category/{}", R"({"engine_category":"skybox"})", "object"},
                   {"animation_type/{}", R"({"maybe_animation_type":"mixamo"})", "character"}};
  make_media_file(server.db, {{"maybe_creator_user_token", "user_banned"}, {"user_deleted_at", "2024-01-01"}},
                  MediaFileToken("m_gone"));
  make_media_file(server.db, {{"maybe_creator_user_token", "user_banned"}}, MediaFileToken("m_banned"));
  must(Transactor(server.db).execute("UPDATE user_roles SET can_ban_users = FALSE WHERE slug = 'admin'"));
  const auto admin = user("admin", "admin"), banned = user("banned", "user", true);
  auto stored = [&] {
    return column(R"(CONCAT_WS(' ', maybe_title, creator_set_visibility, maybe_cover_image_media_file_token,
                               maybe_engine_category, maybe_animation_type))");
  };
  for (const auto& [path, body, engine_category] : endpoints) {
    SCOPED_TRACE(path);
    must(Transactor(server.db).execute("UPDATE media_files SET maybe_engine_category = ?", engine_category));
    auto edit = [&](std::string_view token, const http::Headers& who) {
      return ask("POST", fmt::format(fmt::runtime(path), token), who, body);
    };
    const bool is_of_engine = engine_category.has_value();
    const auto before = stored();
    EXPECT_EQ(edit("m_1", {}), "401");
    EXPECT_EQ(edit("m_1", {{"Cookie", "session=forged"}}), "500");
    EXPECT_EQ(edit("m_1", ben), "401");
    EXPECT_EQ(stored(), before);
    EXPECT_EQ(edit("m_1", ann), "200");
    EXPECT_NE(stored(), before);
    EXPECT_EQ(edit("m_1", mod), "200");
    EXPECT_EQ(edit("m_1", admin), is_of_engine ? "200" : "401");
    EXPECT_EQ(edit("m_banned", banned), is_of_engine ? "401" : "200");
    EXPECT_EQ(edit("m_gone", ben), "404");
    EXPECT_EQ(edit("m_gone", mod), "200");
  }
  EXPECT_EQ(column("maybe_mod_user_token"), "user_mod");
}

TEST_F(EditMediaFileTest, AFailedChangeIsAnError) {
  must(Transactor(server.db).execute("ALTER TABLE media_files RENAME COLUMN maybe_mod_user_token TO elsewhere"));
  auto hidden = ask("POST", "visibility/m_1", ann, R"({"creator_set_visibility":"hidden"})");
  auto deleted = ask("DELETE", "file/m_1", mod, R"({"set_delete":true})");
  must(Transactor(server.db).execute("ALTER TABLE media_files RENAME COLUMN elsewhere TO maybe_mod_user_token"));
  EXPECT_EQ(hidden, "500");
  EXPECT_EQ(deleted, "500");
}

TEST_F(EditMediaFileTest, DeletesAsOwnerOrAsModerator) {
  const auto owner_and_mod = user("both", "mod");
  const http::Headers signed_out;
  struct {
    const http::Headers& who;
    std::string creator, body, before, answer, deleted_by_user_mod;
  } cases[] = {
      {ann, "ann", R"({"set_delete":true})", "", "200", "10-"},
      {ann, "ann", R"({"set_delete":false})", "user_deleted_at = NOW()", "404", "10-"},
      {ann, "ann", R"({"set_delete":false})", "", "200", "00-"},
      {ann, "ann", R"({"set_delete":true,"as_mod":true})", "", "200", "10-"},
      {ben, "ann", R"({"set_delete":true})", "", "401", "00-"},
      {ben, "", R"({"set_delete":true})", "", "401", "00-"},
      {signed_out, "ann", R"({"set_delete":true})", "", "401", "00-"},
      {mod, "ann", R"({"set_delete":true,"as_mod":false})", "", "200", "01user_mod"},
      {mod, "ann", R"({"set_delete":false})", "user_deleted_at = NOW(), mod_deleted_at = NOW()", "200", "10user_mod"},
      {owner_and_mod, "both", R"({"set_delete":true})", "", "200", "01user_both"},
      {owner_and_mod, "both", R"({"set_delete":true,"as_mod":null})", "", "200", "01user_both"},
      {owner_and_mod, "both", R"({"set_delete":true,"as_mod":false})", "", "200", "10-"},
      {owner_and_mod, "both", R"({"set_delete":false,"as_mod":false})", "user_deleted_at = NOW()", "200", "00-"},
      {ann, "ann", R"({"as_mod":true})", "", "400", "00-"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.creator + " " + c.body);
    set("user_deleted_at = NULL, mod_deleted_at = NULL, maybe_mod_user_token = NULL");
    set(fmt::format("maybe_creator_user_token = 'user_{}'", c.creator));
    if (!c.before.empty()) set(c.before);
    EXPECT_EQ(ask("DELETE", "file/m_1", c.who, c.body), c.answer);
    EXPECT_EQ(column("CONCAT(user_deleted_at IS NOT NULL, mod_deleted_at IS NOT NULL, "
                     "IFNULL(maybe_mod_user_token, '-'))"),
              c.deleted_by_user_mod);
  }
}

TEST_F(EditMediaFileTest, TagsCountOnlyExistingFiles) {
  server.db.insert("tags", {{"token", "tag_1"}, {"use_count", 1}});
  server.db.insert("media_file_tags", {{"tag_token", "tag_1"}, {"media_file_token", file}});
  auto use_count = [&] { return must(Transactor(server.db).fetch_one<uint32_t>("SELECT use_count FROM tags")); };
  EXPECT_EQ(ask("DELETE", "file/m_1", mod, R"({"set_delete":true})"), "200");
  EXPECT_EQ(use_count(), 0);
  EXPECT_EQ(ask("DELETE", "file/m_1", mod, R"({"set_delete":false})"), "200");
  EXPECT_EQ(use_count(), 1);
}

}  // namespace
