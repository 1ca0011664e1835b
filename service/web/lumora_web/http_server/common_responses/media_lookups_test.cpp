/*
 * Runs the lookups against a test database. The inserted rows are public images whose directory
 * hash contains the token, so url() can compute the expected address. The tests cover complete and
 * incomplete requests, repeated tokens, overrides and an unreachable database.
 */
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"

#include <gtest/gtest.h>

#include "lib/time/time.h"
#include "tests/testing/test_database.h"

namespace {

class MediaLookupsTest : public testing::Test {
 protected:
  // A time in deleted_at goes into mod_deleted_at, which makes the strict lookups treat the file
  // as missing.
  void insert(const MediaFileToken& token, std::optional<DateTime> deleted_at = {}) {
    db.insert("media_files", {{"token", token},
                              {"media_class", "image"},
                              {"media_type", "png"},
                              {"origin_category", "upload"},
                              {"origin_product_category", "unknown"},
                              {"creator_set_visibility", "public"},
                              {"public_bucket_directory_hash", "abcdefgh" + token.text},
                              {"maybe_public_bucket_extension", ".png"},
                              {"maybe_thumbnail_version", 3},
                              {"mod_deleted_at", deleted_at}});
  }
  // The first five characters of the hash become nested directories, and the whole hash is both
  // the last directory and the file name.
  std::string url(const char* token) {
    return fmt::format("https://cdn.example/media/a/b/c/d/e/abcdefgh{0}/abcdefgh{0}.png", token);
  }

  TestDatabase db;
  MediaHost host{.base_url = "https://cdn.example"};
  MediaFileToken a{"m_a"}, b{"m_b"}, deleted{"m_deleted"};
};

TEST_F(MediaLookupsTest, ReturnUrlsOnlyIfAllFilesExist) {
  // b is inserted before a, so the list below has to follow the request and not the order of
  // insertion.
  insert(b), insert(a), insert(deleted, utc_now());
  EXPECT_EQ(must(lookup_image_urls_as_map(db, host, {a, b})), (MediaFileUrls{{a, url("m_a")}, {b, url("m_b")}}));
  EXPECT_EQ(must(lookup_image_urls_as_optional_list(db, host, {a, b})), (std::vector{url("m_a"), url("m_b")}));
  EXPECT_EQ(must(lookup_image_urls_as_optional_list(db, host, {})), std::nullopt);
  EXPECT_EQ(must(fetch_all_required_media_files(db, {b}))[0].token, b);

  auto short_message = "Not all media files could be found. Media files found: 1, tokens provided: 2";
  EXPECT_EQ(fetch_all_required_media_files(db, {a, deleted}).error().message(), short_message);
  // One row for two equal tokens fails the comparison of counts.
  EXPECT_EQ(lookup_image_urls_as_map(db, host, {a, a}).error().status_code(), 400);
  EXPECT_EQ(lookup_image_urls_as_map(db, host, {a, deleted}).error().message(),
            short_message + std::string(R"(, in original: [MediaFileToken("m_deleted")], )"
                                        R"(req {MediaFileToken("m_a"), MediaFileToken("m_deleted")}, )"
                                        R"(ret {MediaFileToken("m_a")})"));
}

TEST_F(MediaLookupsTest, RepeatedTokensGetTheirUrlEachTime) {
  insert(a), insert(b);
  auto urls = must(lookup_media_files_as_cdn_url_list_and_map(db, host, {b, a, b}));
  EXPECT_EQ(urls.list, (std::vector{url("m_b"), url("m_a"), url("m_b")}));
  EXPECT_EQ(urls.map.size(), 2);
  // The deleted file is named twice but counts once, hence 2 unique tokens in the message.
  auto refused = lookup_media_files_as_cdn_url_list_and_map(db, host, {a, deleted, deleted});
  EXPECT_TRUE(refused.error().message().contains("Media files found: 1, unique tokens provided: 2, in original"));
  // The database matches m_a despite the blank, but the returned token differs from the requested
  // one, so the row is dropped.
  EXPECT_EQ(lookup_media_files_as_cdn_url_list_and_map(db, host, {MediaFileToken("m_a ")}).error().status_code(), 400);
}

TEST(MediaCdnOverride, ReplacesEverythingExceptThePath) {
  // The port, query and fragment vanish with the old host, while /bucket stays because it is part
  // of the path.
  MediaLinks links{.cdn_url = "https://cdn.example:8443/bucket/media/a%20b.png?v=1#top"};
  EXPECT_EQ(apply_media_cdn_override(links, std::nullopt), links.cdn_url);
  EXPECT_EQ(apply_media_cdn_override(links, "http://mirror/files//"), "http://mirror/files/bucket/media/a%20b.png");
}

TEST_F(MediaLookupsTest, MissingPreviewsAreNoError) {
  insert(a);
  auto infos = lookup_video_thumbnail_info_by_tokens(db, {a, b});
  EXPECT_EQ(infos.size(), 1);
  EXPECT_EQ(infos.at(a).maybe_thumbnail_version, 3);
  // This pool can't connect, so both queries fail. The preview lookup answers with an empty map,
  // and the strict lookup with a 500.
  mysql::Pool gone({.url = "mysql://a:b@127.0.0.1:1/none"});
  EXPECT_TRUE(lookup_video_thumbnail_info_by_tokens(gone, {a}).empty());
  EXPECT_EQ(lookup_image_urls_as_map(gone, host, {a}).error().status_code(), 500);
}

}  // namespace
