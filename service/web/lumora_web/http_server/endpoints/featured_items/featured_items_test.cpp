/*
 * Tests the endpoints that feature, unfeature and look up a media file. One test sends its
 * requests in a fixed order to one database: writes that must be refused, then two rounds of
 * create and delete by a moderator, then a look at the rows these left behind.
 */
#include "service/web/lumora_web/testing/two_users_test.h"

namespace {

TEST_F(TwoUsersTest, StaffFeatureThings) {
  auto mod = make_user(server.db, {.username = "mod", .role = "mod"});
  const auto as_mod = server.signed_in(mod);
  make_media_file(server.db, {{"creator_set_visibility", "private"}}, MediaFileToken("m_1"));
  const std::string file = R"({"entity_type":"media_file","entity_token":"m_1"})";
  auto is_featured = [&] { return ask("GET", "featured_item/is_featured/media_file/m_1", signed_out); };
  const std::string yes = R"({"success":true,"is_featured":true})", no = R"({"success":true,"is_featured":false})";

  for (const auto& [method, path] : {std::pair("POST", "featured_item/create"), {"DELETE", "featured_item/delete"}}) {
    // The 400 comes even without a session, so the token's prefix is checked before the user is.
    EXPECT_EQ(ask(method, path, signed_out, R"({"entity_type":"model_weight","entity_token":"m_1"})"),
              "400 invalid token prefix");
    EXPECT_EQ(ask(method, path, signed_out, file), "401");
    EXPECT_EQ(ask(method, path, as_ann, file), "401");
  }
  EXPECT_EQ(is_featured(), no);
  // The second round shows that an item can be featured again after its removal.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(ask("POST", "featured_item/create", as_mod, file), R"({"success":true})");
    EXPECT_EQ(is_featured(), yes);
    EXPECT_EQ(ask("DELETE", "featured_item/delete", as_mod, file), R"({"success":true})");
    EXPECT_EQ(is_featured(), no);
  }
  // The file was made private, so "public" shows that featuring publishes it and that the removal
  // doesn't undo this.
  EXPECT_EQ(must(Transactor(server.db).fetch_one<std::string>("SELECT creator_set_visibility FROM media_files")),
            "public");
  EXPECT_EQ(must(Transactor(server.db).fetch_all<std::string>(
                "SELECT CONCAT_WS(' ', entity_type, entity_token, entity_action, is_actor_moderator) "
                "FROM audit_logs ORDER BY id LIMIT 2")),
            (std::vector<std::string>{"user user_mod featured_item_create 1", "user user_mod featured_item_delete 1"}));
  EXPECT_EQ(ask("GET", "featured_item/is_featured/user/m_1", signed_out), "400 invalid token prefix");
  // An entity type that can't be featured gives 404, not the prefix error.
  EXPECT_EQ(ask("GET", "featured_item/is_featured/comment/m_1", signed_out), "404");
}

}  // namespace
