/*
 * Exercises two ways to store objects in a bucket: LegacyBucketClient, which can put a root path
 * before each name, and the client that BucketClientBuilder builds. Address, bucket and access key
 * come from environment variables through setting(), which throws if one is absent. The secret key
 * is passed in separately, so the same helpers build both a working client and one whose requests
 * are refused.
 */
#include "api_clients/cloud_storage/legacy_bucket_client.h"

#include <gtest/gtest.h>

#include <fstream>

#include "api_clients/bucket_client/bucket_client.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/files/temporary_file.h"
#include "tests/testing/support.h"
#include "tests/testing/test_database.h"

// These tests use a real object store, which checks signatures and body hashes.
static std::string setting(const char* name) {
  const char* value = getenv(name);
  if (!value) throw std::runtime_error(fmt::format("{} isn't set; run the tests with ./dev test", name));
  return value;
}

static LegacyBucketClient client(std::optional<std::string> root_path, std::string secret_key) {
  return *LegacyBucketClient::create(setting("ACCESS_KEY"), std::move(secret_key), setting("REGION_NAME"),
                                     setting("PUBLIC_BUCKET_NAME"), setting("S3_COMPATIBLE_ENDPOINT_URL"),
                                     std::move(root_path), std::chrono::seconds(10));
}

TEST(LegacyBucketClient, StoresBelowTheRootPathAndReadsBack) {
  auto rooted = client("public", setting("SECRET_KEY")), plain = client(std::nullopt, setting("SECRET_KEY"));
  EXPECT_EQ(rooted.get_rooted_object_name("a/b.wav"), "public/a/b.wav");
  EXPECT_EQ(plain.get_rooted_object_name("a/b.wav"), "a/b.wav");

  auto file = must(TemporaryFile::create());
  std::string large(3'000'000, 'x');
  // The unnamed stream is destroyed at the end of the statement, which flushes and closes the file
  // before the upload reads it.
  std::ofstream(file.path()) << large;
  auto stored = rooted.upload_filename_with_content_type("a/b c+ü.wav", file.path(), "audio/wav");
  ASSERT_TRUE(stored) << stored.error().display();
  // The leading slash is dropped, since the object is read back below as a/empty.
  ASSERT_TRUE(plain.upload_file("/a/empty", ""));

  ASSERT_TRUE(plain.download_file_to_disk("public/a/b c+ü.wav", file.path()));
  EXPECT_EQ(must(filesys::file_read_bytes(file.path())), large);
  // The file still holds 3,000,000 bytes from the download above, so an empty result shows that a
  // download replaces the old content.
  ASSERT_TRUE(plain.download_file_to_disk("a/empty", file.path()));
  EXPECT_EQ(must(filesys::file_read_bytes(file.path())), "");

  // The name must be percent-encoded as UTF-8: the space becomes %20, the plus %2B and ü the two
  // bytes %C3%BC. This GET carries no signature, so the bucket must allow public reads.
  auto answer = http::fetch({.url = fmt::format("{}/{}/public/a/b%20c%2B%C3%BC.wav",
                                                setting("S3_COMPATIBLE_ENDPOINT_URL"), plain.bucket_name())});
  ASSERT_TRUE(answer);
  EXPECT_EQ(answer->headers.get("Content-Type"), "audio/wav");
}

TEST(LegacyBucketClient, ReportsFailedRequests) {
  auto with_wrong_key = client(std::nullopt, "wrong"), with_key = client(std::nullopt, setting("SECRET_KEY"));
  auto file = must(TemporaryFile::create());
  std::ofstream(file.path()) << "x";
  EXPECT_TRUE(with_wrong_key.upload_file_with_content_type("a", "x", "text/plain")
                  .error()
                  .display()
                  .starts_with("upload failed: "));
  EXPECT_FALSE(with_wrong_key.upload_filename("a", file.path()));
  EXPECT_FALSE(with_key.upload_filename("a", "/none"));
  auto folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("bucket"));
  EXPECT_EQ(with_key.download_file_to_disk("no/such", folder.path() / "file").error().display(),
            "File not found in bucket: no/such");
  // A failed download must leave nothing behind, not even an empty or partial file.
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

TEST(BucketClient, NeedsItsSettings) {
  auto build = [](BucketClientBuilder builder) { return std::move(builder).build().error().display(); };
  EXPECT_EQ(build({}), "bucket client setup error: access_key is required");
  // With both keys absent, as above, access_key is reported first, so this case sets it to reach
  // the check of secret_key.
  EXPECT_EQ(build({.access_key = "a", .region_name = "r", .bucket_name = "b"}),
            "bucket client setup error: secret_key is required");
  EXPECT_TRUE(build({"a", "s", "nowhere", "b"}).starts_with("bucket client setup error: invalid region \"nowhere\": "));
  EXPECT_EQ(ObjectName("///x").text, "x");
  EXPECT_EQ(ObjectName("/").text, "");
}

TEST(BucketClient, Uploads) {
  auto built = [](std::string secret_key) {
    return *BucketClientBuilder{setting("ACCESS_KEY"), std::move(secret_key), setting("REGION_NAME"),
                                setting("PARTNER_BUCKET_NAME"), setting("S3_COMPATIBLE_ENDPOINT_URL")}
                .build();
  };
  EXPECT_TRUE(built(setting("SECRET_KEY")).upload_file_bytes("/videos/a.mp4", std::string("x"), "video/mp4"));
  auto refused = built("wrong").upload_file_bytes("/videos/a.mp4", std::string("x"), std::nullopt);
  ASSERT_FALSE(refused);
  // The store answers 403 for a signature made with the wrong key, and the message carries that
  // status.
  EXPECT_TRUE(refused.error().display().starts_with("upload failed (HTTP 403): ")) << refused.error().display();
}
