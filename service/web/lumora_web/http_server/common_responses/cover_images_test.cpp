/*
 * Checks that five responses stop mentioning a cover image once its media file is deleted, be it
 * through the user's or the moderators' column. The same image is the cover of one media file and
 * of a model, and a second file reaches it through that model. The loop steps the cover through
 * its states and asks each path as three viewers, looking only for the cover's bucket hash in the
 * answer.
 */
#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/stand_in.h"

namespace {

TEST_F(TwoUsersTest, CoversAreLeftOutOnceTheyAreDeleted) {
  // The cover is private, yet the first state expects even signed-out viewers to get it: its own
  // visibility doesn't hide it, only deletion does.
  make_media_file(server.db, {{"public_bucket_directory_hash", "old_hat"}, {"creator_set_visibility", "private"}},
                  MediaFileToken("m_cover"));
  server.db.insert("model_weights", {{"token", "weight_1"},
                                     {"weights_type", "loRA"},
                                     {"weights_category", "image_generation"},
                                     {"creator_user_token", ann},
                                     {"creator_set_visibility", "public"},
                                     {"maybe_cover_image_media_file_token", "m_cover"}});
  make_media_file(server.db, {{"maybe_cover_image_media_file_token", "m_cover"}}, MediaFileToken("m_covered"));
  make_media_file(server.db, {{"maybe_origin_model_token", "weight_1"}}, MediaFileToken("m_of_weight"));
  for (auto [type, token] : {std::pair("media_file", "m_covered"), {"model_weight", "weight_1"}})
    server.db.insert("user_bookmarks",
                     {{"token", token}, {"user_token", ann}, {"entity_type", type}, {"entity_token", token}});
  // This index keeps naming old_hat after the deletion, so the search path can pass only if the
  // server learns of the deletion elsewhere.
  StandIn index;
  server.state->elasticsearch.url = index.url();
  index.answer("POST", "/media_files_v1/_search", {.body = R"({"hits":{"hits":[{"_source":
      {"token":"m_covered","media_class":"image","media_type":"png","public_bucket_directory_hash":"ab",
       "maybe_cover_image_media_file_token":"m_cover","maybe_cover_image_public_bucket_hash":"old_hat",
       "creator_set_visibility":"public","is_featured":true,"is_deleted":false,"created_at":"2024-05-01T12:00:00Z",
       "updated_at":"2024-05-01T12:00:00Z","database_read_time":"2024-05-01T12:00:00Z"}}]}})"});

  const auto admin = server.signed_in(make_user(server.db, {.role = "admin"}));
  // The states are applied in turn to the same row, so the last one clears user_deleted_at to test
  // mod_deleted_at alone.
  const std::pair<std::string_view, bool> states[] = {{"user_deleted_at = NULL", true},
                                                      {"user_deleted_at = NOW()", false},
                                                      {"user_deleted_at = NULL, mod_deleted_at = NOW()", false}};
  for (auto [state, is_shown] : states) {
    must(Transactor(server.db).execute(fmt::format("UPDATE media_files SET {} WHERE token = 'm_cover'", state)));
    for (auto path : {"media_files/file/m_covered", "media_files/file/m_of_weight", "weights/weight/weight_1",
                      "user_bookmarks/list/user/ann", "media_files/search_featured?search_term="})
      for (const auto* who : {&signed_out, &as_ann, &admin})
        EXPECT_EQ(ask("GET", path, *who).contains("old_hat"), is_shown) << path << ", " << state;
  }
}

}  // namespace
