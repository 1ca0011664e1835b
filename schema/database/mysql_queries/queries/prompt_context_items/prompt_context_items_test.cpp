/*
 * Checks that the files of a prompt come back in the order of insertion and that the first usable
 * image is picked correctly. The tests create media files, attach them to two prompts through the
 * fixture's helper and then read them with the functions under test. Attaching more files to the
 * same prompt appends them to its earlier ones.
 */
#include "schema/database/mysql_queries/queries/prompt_context_items/prompt_context_items.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using enum PromptContextSemanticType;

class PromptContextItemsTest : public testing::Test {
 protected:
  // The insert function needs a transaction, so one is opened for each call. Its result is
  // returned from the callback, so a failure reaches must().
  void insert(const PromptToken& prompt, const std::vector<PromptContextItem>& items) {
    must(db.pool().transaction([&](mysql::Transaction& transaction) {
      return insert_batch_prompt_context_items(transaction, prompt, items);
    }));
  }
  TestDatabase db;
  const PromptToken first{"prompt_1"}, second{"prompt_2"};
};

std::vector<std::string> described(const std::vector<StoredPromptContextItem>& items) {
  std::vector<std::string> texts;
  for (const auto& item : items)
    texts.push_back(fmt::format("{} {} {}", item.prompt_token, item.media_token, item.context_semantic_type));
  return texts;
}

TEST_F(PromptContextItemsTest, AreListedInOrderWithTheLocationsOfTheirFiles) {
  make_media_file(db,
                  {{"public_bucket_directory_hash", "hash"},
                   {"maybe_public_bucket_prefix", "image_"},
                   {"maybe_public_bucket_extension", ".png"},
                   {"maybe_thumbnail_version", 3},
                   {"created_at", "2024-05-01 12:00:00"}},
                  MediaFileToken("m_a"));
  make_media_file(db, {{"user_deleted_at", "2024-05-01 12:00:00"}}, MediaFileToken("m_deleted"));
  // m_gone is never created, so its item is stored but has no file to join.
  const MediaFileToken a("m_a"), deleted("m_deleted"), gone("m_gone");
  insert(first, {{deleted, ImageReference}, {a, VideoStartFrame}, {gone, ImageSource}, {a, VideoEndFrame}});
  insert(second, {{a, AudioReference}});
  // Inserting no items must succeed and leave the four earlier ones alone.
  insert(first, {});

  auto items = must(list_prompt_context_items(db, first));
  // Three of the four items remain: the deleted file is kept, the one without a row is dropped,
  // and m_a appears once for each of its two uses.
  EXPECT_THAT(described(items),
              ElementsAre("prompt_1 m_deleted imgref", "prompt_1 m_a vid_start_frame", "prompt_1 m_a vid_end_frame"));
  EXPECT_EQ(debug(items[1].location),
            "MediaFileLocation { public_bucket_directory_hash: \"hash\", maybe_public_bucket_prefix: Some(\"image_\"), "
            "maybe_public_bucket_extension: Some(\".png\"), maybe_thumbnail_version: Some(3) }");
  EXPECT_EQ(debug(items[1].created_at), "2024-05-01T12:00:00Z");
  // Three items of the first prompt and one of the second.
  EXPECT_EQ(must(batch_list_prompt_context_items(db, {second, first})).size(), 4);
  EXPECT_THAT(must(batch_list_prompt_context_items(db, {})), IsEmpty());
  EXPECT_THAT(must(list_prompt_context_items(db, PromptToken("prompt_none"))), IsEmpty());
}

TEST_F(PromptContextItemsTest, FirstImageSkipsVideosAndPrivateOrDeletedFiles) {
  auto video = make_media_file(db, {{"media_class", "video"}});
  auto deleted = make_media_file(db, {{"user_deleted_at", "2024-05-01 12:00:00"}});
  auto banned = make_media_file(db, {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  auto secret = make_media_file(db, {{"creator_set_visibility", "private"}});
  // newer is created first but attached after older, so the last check fails if the choice follows
  // the media files instead of the prompt's items.
  auto newer = make_media_file(db), older = make_media_file(db, {{"creator_set_visibility", "hidden"}});
  // Belongs to the other prompt and must not be found for the first.
  insert(second, {{newer, ImageReference}});
  insert(first,
         {{video, VideoReference}, {deleted, ImageReference}, {banned, ImageReference}, {secret, ImageReference}});
  // Each of the four files breaks a different condition, so nothing is left to return.
  EXPECT_EQ(must(get_first_imageref_for_prompt(db, first)), std::nullopt);
  insert(first, {{older, VideoStartFrame}, {newer, ImageReference}});
  // older wins although it is hidden and serves as a start frame: neither rules it out.
  EXPECT_EQ(must(get_first_imageref_for_prompt(db, first)), older);
}

}  // namespace
}  // namespace mysql_queries
