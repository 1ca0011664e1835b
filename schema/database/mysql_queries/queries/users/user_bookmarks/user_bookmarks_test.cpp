/*
 * Runs the bookmark queries against a test database. The fixture creates two users and wraps the
 * writes in transactions; the tests then cover removal and restoring, row locks, the batch lookup,
 * and the list with its details, filters, pages and deleted entities. Several tests add near
 * misses, such as the same token with another type, to show that each part of a condition counts.
 */
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using enum UserBookmarkEntityType;

class UserBookmarksTest : public testing::Test {
 protected:
  // The body must return a Result, since must() unwraps what comes out of the transaction and
  // makes a database error fail the test.
  template <class Body>
  auto in_transaction(Body&& body) {
    return must(db.pool().transaction([&](mysql::Transaction& transaction) { return body(transaction); }));
  }
  // Returns the newly generated token even if the call restored an older row, which keeps its own
  // token. Use the result only for a first bookmark.
  UserBookmarkToken bookmark(const UserToken& user, const UserBookmarkEntityToken& entity) {
    auto token = UserBookmarkToken::generate();
    in_transaction([&](auto& transaction) { return upsert_user_bookmark(transaction, token, user, entity); });
    return token;
  }
  void remove(const UserBookmarkToken& bookmark, const UserToken& user) {
    in_transaction([&](auto& transaction) { return delete_user_bookmark(transaction, bookmark, user); });
  }

  TestDatabase db;
  UserToken ann = make_user(db, {.username = "ann"});
  UserToken ben = make_user(db, {.username = "ben"});
  UserBookmarkEntityToken file{MediaFile, "m_1"};
};

// Two bookmarks of ann differ from file in just the token or just the type, so neither may be
// counted for it.
TEST_F(UserBookmarksTest, OnlyTheOwnerRemovesABookmarkAndAddingItAgainRestoresIt) {
  auto token = bookmark(ann, file);
  bookmark(ben, file);
  bookmark(ann, {MediaFile, "m_2"});
  bookmark(ann, {ModelWeight, "m_1"});
  // This is ann's bookmark, so ben's attempt changes nothing and the count stays at 2. It falls to
  // 1 when ann removes it herself.
  remove(token, ben);
  EXPECT_EQ(must(get_total_bookmark_count_for_entity(db, file)), 2);
  remove(token, ann);
  EXPECT_EQ(must(get_total_bookmark_count_for_entity(db, file)), 1);
  EXPECT_EQ(must(list_user_bookmarks_for_entity(db, file)).size(), 1);

  bookmark(ann, file);
  auto bookmarks = must(list_user_bookmarks_for_entity(db, file));
  ASSERT_EQ(bookmarks.size(), 2);
  // ben comes first although ann's bookmark was restored last, because her row kept its lower id.
  // It also kept its first token.
  EXPECT_EQ(bookmarks[0].username, "ben");
  EXPECT_EQ(bookmarks[1].token, token);
  EXPECT_EQ(bookmarks[1].user_token, ann);
  EXPECT_EQ(bookmarks[1].user_gravatar_hash, "hash_ann");
}

TEST_F(UserBookmarksTest, LockingReadLocksOneUsersBookmark) {
  auto token = bookmark(ann, file);
  bookmark(ben, file);
  // NOWAIT makes the query fail at once on a locked row instead of waiting, so a failure means
  // that another transaction holds a bookmark of this user.
  auto is_free = [&](const UserToken& user) {
    return Transactor(db)
        .execute("SELECT * FROM user_bookmarks WHERE user_token = ? FOR UPDATE NOWAIT", user)
        .has_value();
  };
  // Takes the arguments of either overload. The transaction is local, so that its locks end before
  // the next call, which needs the same row.
  auto expect_locked = [&](const auto&... lookup) {
    auto transaction = must(db.pool().begin());
    auto locked = must(get_user_bookmark_transactional_locking(transaction, lookup...));
    ASSERT_TRUE(locked);
    EXPECT_EQ(locked->token, token);
    EXPECT_FALSE(is_free(ann));
    // ben bookmarked the same file, so this shows that the lock covers ann's row and not every
    // bookmark of the entity.
    EXPECT_TRUE(is_free(ben));
  };
  expect_locked(ann, file);
  expect_locked(token);

  // A lookup that finds nothing is a success with an empty optional, not an error.
  auto transaction = must(db.pool().begin());
  EXPECT_FALSE(must(get_user_bookmark_transactional_locking(transaction, ann, {MediaFile, "m_none"})));
  EXPECT_FALSE(must(get_user_bookmark_transactional_locking(transaction, UserBookmarkToken("ub_none"))));
}

TEST_F(UserBookmarksTest, BatchIncludesDeletedBookmarksAndUnknownEntityTypes) {
  bookmark(ben, file);
  // This entity isn't asked for below, and the bookmark before it belongs to ben, so neither may
  // appear in the result.
  bookmark(ann, {User, "user_x"});
  remove(bookmark(ann, file), ann);
  // Inserted directly, because upsert_user_bookmark() takes the type as an enum and couldn't write
  // this one. It comes back as w2l_template.
  db.insert("user_bookmarks", {{"user_token", ann}, {"entity_type", "poem"}, {"entity_token", "poem_1"}});
  std::vector<std::string> found;
  for (const auto& row : must(batch_get_user_bookmarks(db, ann, {"m_1", "poem_1", "m_none"})))
    found.push_back(fmt::format("{} {} {}", row.entity_type, row.entity_token, row.maybe_deleted_at ? "gone" : "live"));
  EXPECT_THAT(found, UnorderedElementsAre("media_file m_1 gone", "w2l_template poem_1 live"));
  // An empty set must give an empty list rather than a query error from an empty IN ().
  EXPECT_THAT(must(batch_get_user_bookmarks(db, ann, {})), IsEmpty());
}

// Creates one entity for each kind that has a description, bookmarks them all, and then checks the
// details, the paging, the filters and the effect of deletion on the same data.
TEST_F(UserBookmarksTest, ListDescribesWhatIsBookmarked) {
  db.insert("model_weights", {{"token", "weight_1"},
                              {"title", "A weight"},
                              {"weights_type", "loRA"},
                              {"weights_category", "image_generation"},
                              {"creator_user_token", ben}});
  db.insert("tts_models", {{"token", "TM:1"}, {"title", "A voice"}});
  db.insert("tts_results", {{"token", "TR:1"}, {"raw_inference_text", "Hello"}});
  db.insert("voice_conversion_models", {{"token", "vcm_1"}, {"title", "Another voice"}});
  db.insert("zs_voices", {{"token", "zs_1"}, {"title", "A third voice"}});
  auto cover = make_media_file(db, {{"public_bucket_directory_hash", "cover_hash"}});
  make_media_file(db,
                  {{"media_type", "webm"},
                   {"public_bucket_directory_hash", "file_hash"},
                   {"maybe_creator_user_token", ben},
                   {"maybe_cover_image_media_file_token", cover}},
                  MediaFileToken("m_1"));
  db.insert("entity_stats", {{"entity_type", "media_file"}, {"entity_token", "m_1"}, {"bookmark_count", 7}});
  // Neither this removed bookmark nor ben's below may show up in ann's list, which leaves the 9
  // that the loop adds.
  remove(bookmark(ann, {MediaFile, "m_2"}), ann);
  bookmark(ben, file);
  // The last two get no description: m_gone has no media file, and the W2lResult shares the token
  // TR:1 with a tts_result, whose text must not be used for another type.
  for (const UserBookmarkEntityToken& entity : {file,
                                                {ModelWeight, "weight_1"},
                                                {TtsModel, "TM:1"},
                                                {TtsResult, "TR:1"},
                                                {User, ben.text},
                                                {VoiceConversionModel, "vcm_1"},
                                                {ZsVoice, "zs_1"},
                                                {MediaFile, "m_gone"},
                                                {W2lResult, "TR:1"}})
    bookmark(ann, entity);

  // No viewer is set and can_see_private stays false, so each of these lists also passes through
  // the privacy conditions.
  auto list = [&](UserBookmarkFilter filter) {
    filter.maybe_username = "ann";
    return must(list_user_bookmarks_by_maybe_entity_type(db, filter));
  };
  auto described = [](const UserBookmarkPage& page) {
    std::vector<std::string> texts;
    for (const auto& bookmark : page.bookmarks) texts.push_back(bookmark.maybe_descriptive_text.value_or("-"));
    return texts;
  };
  // Ascending order follows the order of the loop above, so the expected texts can be read against
  // it.
  auto all = list({.sort_ascending = true});
  EXPECT_THAT(described(all), ElementsAre("video media file", "A weight", "A voice", "Hello", "Ms ben", "Another voice",
                                          "A third voice", "-", "-"));
  EXPECT_EQ(all.total_count, 9);
  const auto& video = all.bookmarks[0];
  EXPECT_EQ(video.user_token, ann);
  EXPECT_EQ(video.maybe_bookmark_count, 7);
  EXPECT_EQ(video.maybe_media_file_public_bucket_hash, "file_hash");
  EXPECT_EQ(video.maybe_media_file_cover_image_public_bucket_hash, "cover_hash");
  EXPECT_EQ(video.maybe_media_file_creator_username, "ben");
  EXPECT_EQ(all.bookmarks[1].maybe_model_weight_creator_username, "ben");
  EXPECT_EQ(all.bookmarks[1].maybe_model_weight_type, WeightsType::LoRA);

  // Newest first, the order starts with the W2lResult and m_gone, which fill page 0. Page 1 holds
  // the zs_voice and then the voice conversion model. The total still counts all pages.
  auto page = list({.page_size = 2, .page_index = 1});
  EXPECT_THAT(described(page), ElementsAre("A third voice", "Another voice"));
  EXPECT_EQ(page.total_count, 9);
  EXPECT_THAT(described(list({.maybe_entity_type = User})), ElementsAre("Ms ben"));
  EXPECT_THAT(described(list({.maybe_weights_type = WeightsType::LoRA})), ElementsAre("A weight"));
  // The only weight is in image_generation, so another category finds nothing.
  EXPECT_THAT(described(list({.maybe_weights_category = WeightsCategory::Vocoder})), IsEmpty());
  EXPECT_THAT(described(list({.maybe_media_file_type = MediaFileType::Webm})), ElementsAre("video media file"));

  // This user has no row in users, and the join to the owner is required, so the bookmark is
  // missing from the total: 9 of ann and 1 of ben make 10.
  bookmark(UserToken("user_gone"), file);
  auto everybodys = must(list_user_bookmarks_by_maybe_entity_type(db, {.page_size = 2}));
  EXPECT_EQ(everybodys.total_count, 10);
  EXPECT_EQ(everybodys.bookmarks.size(), 2);
  // The second round clears user_deleted_at again, so that mod_deleted_at alone has to hide the
  // details.
  for (auto deleted : {"user_deleted_at = NOW()", "user_deleted_at = NULL, mod_deleted_at = NOW()"}) {
    for (auto table : {"media_files", "model_weights", "tts_models", "tts_results", "users"})
      must(Transactor(db).execute(fmt::format("UPDATE {} SET {}", table, deleted)));
    // The bookmarks stay listed, but the five kinds whose tables were updated lose their text. ann
    // is marked as deleted too, yet her bookmarks are still found by her username.
    EXPECT_THAT(described(list({.sort_ascending = true})),
                ElementsAre("-", "-", "-", "-", "-", "Another voice", "A third voice", "-", "-"))
        << deleted;
  }
}

}  // namespace
}  // namespace mysql_queries
