// The database ignores blanks after a token when it searches for a row. Handlers must ignore them as well, whatever
// they do with the token.
#include "lib/caching/redis_caching/redis_keys.h"
#include "service/web/lumora_web/testing/staff_test.h"

namespace {

// Each test names a row once by its plain token and once with blanks after it, and expects both
// spellings to have the same effect.
class TrailingBlanksTest : public StaffTest {
 protected:
  // Both rows belong to ann, because the tests edit and tag them in her name.
  TrailingBlanksTest() {
    server.db.insert("tts_models", {{"token", "TM:1"},
                                    {"tts_model_type", "vits"},
                                    {"creator_user_token", ann},
                                    {"creator_set_visibility", "public"}});
    make_media_file(server.db, {{"maybe_creator_user_token", ann}}, MediaFileToken("m_1"));
  }
  // Asks Redis directly, so that a test sees which exact key a handler used. The result is empty
  // if the key doesn't exist.
  std::optional<std::string> in_redis(const std::string& key) const {
    return must(server.state->redis.command("GET", key)).text();
  }
};

TEST_F(TrailingBlanksTest, ShareTheCacheEntriesOfTheToken) {
  // The first round edits with the blank and reads without it, the second does the reverse. The
  // read before each edit fills the cache, so an edit that clears another key than the read uses
  // would leave the old title visible.
  for (auto [edited, read, title] : {std::tuple("TM:1%20", "TM:1", "first"), {"TM:1", "TM:1%20", "second"}}) {
    get(fmt::format("/tts/model/{}", read), as_ann);
    EXPECT_EQ(post(fmt::format("/tts/model/{}/edit", edited), as_ann, fmt::format(R"({{"title":"{}"}})", title)), done);
    EXPECT_EQ(value(get(fmt::format("/tts/model/{}", read), as_ann), "title"), title);
  }
  EXPECT_EQ(value(get("user/ann%20/profile"), "username"), "ann");
  // An entry under this key would be a second copy of the profile, which clearing the plain key
  // wouldn't reach.
  EXPECT_FALSE(in_redis(RedisKeys::user_profile("ann ")));
}

TEST_F(TrailingBlanksTest, KeepTheSameJobAlive) {
  server.db.insert("generic_inference_jobs", {{"token", "jinf_1"},
                                              {"status", "pending"},
                                              {"inference_category", "image_generation"},
                                              {"is_keepalive_required", true}});
  // The text exists under the plain key alone, so a handler that builds the key from the raw path
  // finds nothing.
  must(server.state->redis.command("SET", RedisKeys::generic_inference_extra_status_info("jinf_1"), "drawing"));
  EXPECT_EQ(value(get("jobs/job/jinf_1%20"), "maybe_extra_status_description"), "drawing");
  // A keepalive under the key with the blank would go unnoticed by a reader of the plain key.
  EXPECT_TRUE(in_redis(RedisKeys::generic_inference_keepalive("jinf_1")));
}

TEST_F(TrailingBlanksTest, FindTheSameRowsInBatches) {
  post("user_bookmarks/create", as_ann, R"({"entity_type":"media_file","entity_token":"m_1 "})");
  post("user_rating/rate", as_ann, R"({"entity_type":"media_file","entity_token":"m_1 ","rating_value":"positive"})");
  post("tags/media_file/add/m_1", as_ann, R"({"maybe_tags":"fox"})");
  // Both spellings are in one request, and each must get its own answer. Matching rows to
  // requested tokens by exact text would leave the second without one, even though the database
  // found the row.
  const std::string both = "/batch?tokens=m_1&tokens=m_1%20%20";
  EXPECT_THAT(values(get("user_bookmarks" + both, as_ann), "is_bookmarked"), ElementsAre("true", "true"));
  EXPECT_THAT(values(get("user_rating" + both, as_ann), "rating_value"), ElementsAre("positive", "positive"));
  EXPECT_THAT(
      values(post("tags/media_files/bulk_list_tags", as_ann, R"({"media_file_tokens":["m_1","m_1 "]})"), "tag_value"),
      ElementsAre("fox", "fox"));
}

TEST_F(TrailingBlanksTest, AreNotStoredAndNameTheSameFolder) {
  server.db.insert(
      "model_categories",
      {{"token", "CAT:1"}, {"model_type", "tts"}, {"creator_user_token", ann}, {"can_directly_have_models", true}});
  EXPECT_EQ(post("/category/assign/tts", R"({"category_token":"CAT:1","tts_model_token":"TM:1 ","assign":true})"),
            done);
  // This compares the exact text, so a stored blank would show up here, while a search in the
  // database would hide it.
  EXPECT_THAT(rows("model_token", "tts_category_assignments"), ElementsAre("TM:1"));

  server.db.insert("folders", {{"token", "folder_1"}, {"owner_user_token", ann}});
  auto covered = ask("PUT", "folders/folder/folder_1/cover_image", as_ann, R"({"maybe_media_file_token":"m_1 "})");
  EXPECT_EQ(value(covered, "maybe_resolved_cover_media_file_token"), "m_1");
  // Source and destination are the same folder. A comparison of the raw texts would take them for
  // two and could report a move.
  auto moved = post("folders/media_files/folder_1/bulk_move", as_ann,
                    R"({"source_folder":"folder_1 ","media_file_tokens":["m_1"]})");
  EXPECT_EQ(value(moved, "added_to_destination_count"), "0");
}

}  // namespace
