/*
 * Runs the upload queries against a test database, in one test whose steps build on each other.
 * Uploads by two users and by nobody check the numbering, then one is marked as deleted to check
 * that both lookups skip it. The expected counts depend on all earlier inserts, so adding an
 * upload for ann changes them.
 */
#include "schema/database/mysql_queries/queries/media_uploads/media_uploads.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {

TEST(MediaUploads, AreNumberedFoundAndListed) {
  TestDatabase db;
  const UserToken ann("user_ann"), ben("user_ben");
  auto insert = [&](std::string uuid, std::optional<UserToken> user, MediaUploadType type = MediaUploadType::Image) {
    return insert_media_upload(db.pool(), bucket_paths::MediaUploadOriginalFilePath::generate_new(),
                               {.uuid_idempotency_token = std::move(uuid),
                                .media_type = type,
                                .media_source = MediaUploadSource::File,
                                .original_file_size_bytes = 5'000'000'000,
                                .checksum_sha2 = "aa",
                                .maybe_creator_user_token = std::move(user),
                                .creator_ip_address = "::1",
                                .creator_set_visibility = Visibility::Hidden});
  };
  // Matches on both id and token, so it also proves that the two returned values belong to the
  // same row.
  auto number = [&](const InsertedMediaUpload& upload) {
    return must(Transactor(db).fetch_one<std::optional<int>>(
        "SELECT maybe_creator_synthetic_id FROM media_uploads WHERE id = ? AND token = ?", upload.id, upload.token));
  };
  EXPECT_EQ(number(must(insert("1", ann))), 1);
  EXPECT_EQ(insert("1", ann).error().duplicate_key(), "uuid_idempotency_token");
  EXPECT_EQ(number(must(insert("2", ann, MediaUploadType::Audio))), 2);  // the failed insert used up no number
  // Each user has a separate count, so ben starts at 1 although ann already has two uploads.
  EXPECT_EQ(number(must(insert("3", ben))), 1);
  EXPECT_EQ(number(must(insert("4", std::nullopt))), std::nullopt);
  // The declarators run from left to right, so last gets the lower id and deleted the higher one.
  auto last = must(insert("5", ann)), deleted = must(insert("6", ann));
  must(Transactor(db).execute("UPDATE media_uploads SET mod_deleted_at = NOW() WHERE id = ?", deleted.id));

  auto found = must(get_media_upload_by_uuid(db, "5"));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->token, last.token);
  // Five billion does not fit into 32 bits, so this would fail if the size were cut short on the
  // way.
  EXPECT_EQ(found->original_file_size_bytes, 5'000'000'000);
  EXPECT_EQ(found->original_duration_millis, 0);
  EXPECT_FALSE(must(get_media_upload_by_uuid(db, "6")));

  auto images = must(reverse_list_user_media_uploads_of_type(db, ann, MediaUploadType::Image));
  // Of ann's uploads, "2" is audio and "6" is deleted, which leaves "5" and "1".
  ASSERT_EQ(images.size(), 2);
  EXPECT_EQ(images[0].token, last.token);
  // Brings ann to 26 images that aren't deleted, one more than the list returns.
  for (int i = 0; i < 24; ++i) must(insert(fmt::format("more {}", i), ann));
  EXPECT_EQ(must(reverse_list_user_media_uploads_of_type(db, ann, MediaUploadType::Image)).size(), 25);
}

}  // namespace mysql_queries
