/*
 * Compares the JSON of links, previews, placeholders and cover images with literal text, which
 * fixes the shape of the responses as well as the URLs. The link tests use one host that resizes
 * images and one that doesn't, because that flag decides whether a template contains {WIDTH} and
 * whether a large image is replaced by a smaller copy.
 */
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"

static const MediaHost cdn{"https://cdn.example.com", true}, bucket{"http://127.0.0.1:9000/public", false};
constexpr DateTime october_10 = std::chrono::sys_days(std::chrono::year(2026) / 10 / 10);

// The default info has no version and the earliest creation time that selects WebP. It matters for
// .mp4 paths alone.
static std::string links(const MediaHost& host, std::string_view path, VideoThumbnailInfo info = {october_10, {}}) {
  return json::write(MediaLinks::from_rooted_path(host, path, info));
}

TEST(MediaLinks, StillImagesHaveThumbnailsAndOtherFilesOnlyAUrl) {
  EXPECT_EQ(links(cdn, "/media/a/b.png"),
            R"({"cdn_url":"https://cdn.example.com/media/a/b.png","maybe_thumbnail_template":)"
            R"("https://cdn.example.com/cdn-cgi/image/width={WIDTH},quality=95/media/a/b.png",)"
            R"("maybe_video_previews":null})");
  EXPECT_EQ(links(bucket, "/media/b.gif"), R"({"cdn_url":"http://127.0.0.1:9000/public/media/b.gif",)"
                                           R"("maybe_thumbnail_template":"http://127.0.0.1:9000/public/media/b.gif",)"
                                           R"("maybe_video_previews":null})");
  // Extensions are case-sensitive, so /a.PNG gets no thumbnail and /a.MP4 no previews. An empty
  // path and one without a leading slash gain the slash, and é is encoded as its two UTF-8 bytes.
  std::pair<std::string_view, std::string_view> plain[] = {
      {"/a.jpeg", "/a.jpeg"},        {"/a.PNG", "/a.PNG"}, {"/a.webp", "/a.webp"}, {"/a.MP4", "/a.MP4"}, {"", "/"},
      {"/a b?é", "/a%20b%3F%C3%A9"}, {"a.wav", "/a.wav"},
  };
  for (auto [path, url] : plain)
    EXPECT_EQ(links(cdn, path), fmt::format(R"({{"cdn_url":"https://cdn.example.com{}",)"
                                            R"("maybe_thumbnail_template":null,"maybe_video_previews":null}})",
                                            url));
}

TEST(MediaLinks, OnlyLargeImagesAreLimitedInSize) {
  const std::string smaller =
      "https://cdn.example.com/cdn-cgi/image/width=1920,format=jpeg,onerror=redirect,quality=95";
  // The first two images are one byte over the limit. The braces in the second name are encoded,
  // so they can't be mistaken for the placeholder. The other cases each miss one condition: the
  // size, the file type or a host that resizes.
  const std::tuple<MediaHost, std::string_view, uint64_t, std::string> cases[] = {
      {cdn, "/a.png", 8'000'001, fmt::format("{}/a.png", smaller)},
      {cdn, "/a b{WIDTH}.gif", 8'000'001, fmt::format("{}/a%20b%7BWIDTH%7D.gif", smaller)},
      {cdn, "/a b.jpg", 8'000'000, "https://cdn.example.com/a%20b.jpg"},
      {cdn, "/a.mp4", 8'000'001, "https://cdn.example.com/a.mp4"},
      {bucket, "/a b.png", 8'000'001, "http://127.0.0.1:9000/public/a%20b.png"},
  };
  for (const auto& [host, path, bytes, url] : cases) EXPECT_EQ(host.url_of_limited_size(path, bytes), url);
}

TEST(MediaLinks, VideoPreviewsDependOnVersionAndDate) {
  using std::chrono::seconds;
  // Without a version, the creation time decides, and one second before the bound still means GIF.
  // A known version overrides the time: 0 and 1 give GIF on the bound, and 2 gives WebP before it.
  const std::pair<VideoThumbnailInfo, std::string_view> cases[] = {
      {{october_10, {}}, "webp"}, {{october_10 - seconds(1), {}}, "gif"}, {{october_10, 0}, "gif"},
      {{october_10, 1}, "gif"},   {{october_10 - seconds(1), 2}, "webp"},
  };
  // The fallback stays a GIF even where the animated preview is WebP. The resizing prefix is
  // passed as an argument because its braces would otherwise be read as a format field.
  for (const auto& [info, extension] : cases)
    EXPECT_EQ(links(cdn, "/v.mp4", info),
              fmt::format(R"({{"cdn_url":"{0}/v.mp4","maybe_thumbnail_template":null,"maybe_video_previews":{{)"
                          R"("still":"{0}/v.mp4-thumb.jpg","animated":"{0}/v.mp4-thumb.{2}",)"
                          R"("still_thumbnail_template":"{0}{1}/v.mp4-thumb.jpg",)"
                          R"("animated_thumbnail_template":"{0}{1}/v.mp4-thumb.{2}",)"
                          R"("maybe_catalina_fallback_animated_gif":"{0}/v.mp4-thumb.gif",)"
                          R"("maybe_catalina_fallback_animated_gif_thumbnail_template":"{0}{1}/v.mp4-thumb.gif"}}}})",
                          cdn.base_url, "/cdn-cgi/image/width={WIDTH},quality=95", extension));
}

// Placeholders are computed from the token or name, so a different calculation would change
// pictures that users already know. Case matters for the media file tokens abc and ABC, but not
// for the same texts as model weight tokens or usernames.
TEST(CoverImages, PlaceholdersNeverChange) {
  auto indexes = [](Placeholder placeholder) { return json::write(placeholder); };
  EXPECT_EQ(indexes(default_cover(MediaFileToken("abc"))), R"({"image_index":9,"color_index":0})");
  EXPECT_EQ(indexes(default_cover(MediaFileToken("ABC"))), R"({"image_index":19,"color_index":4})");
  for (auto name : {"abc", "ABC"}) {
    EXPECT_EQ(indexes(default_cover(ModelWeightToken(name))), R"({"image_index":11,"color_index":4})");
    EXPECT_EQ(indexes(default_avatar_from_username(name)), R"({"image_index":11,"color_index":4})");
  }
}

TEST(CoverImages, OnlyStillImagesHaveLinks) {
  auto cover = [](MaybeCoverPath path) {
    return json::write(LegacyCoverImageDetails::from_maybe_media_path(cdn, path, {1, 2}));
  };
  auto path = [](const char* extension) {
    return bucket_paths::MediaFileBucketPath::from_object_hash("ab", "x_", extension);
  };
  EXPECT_EQ(cover(path(".jpg")),
            R"({"maybe_cover_image_public_bucket_path":"/media/a/ab/x_ab.jpg",)"
            R"("maybe_cover_image_public_bucket_url":"https://cdn.example.com/media/a/ab/x_ab.jpg",)"
            R"("maybe_links":{"cdn_url":"https://cdn.example.com/media/a/ab/x_ab.jpg","thumbnail_template":)"
            R"("https://cdn.example.com/cdn-cgi/image/width={WIDTH},quality=95/media/a/ab/x_ab.jpg"},)"
            R"("default_cover":{"image_index":1,"color_index":2}})");
  // A .webp cover keeps its path and URL, but its links are null.
  EXPECT_EQ(cover(path(".webp")),
            R"({"maybe_cover_image_public_bucket_path":"/media/a/ab/x_ab.webp",)"
            R"("maybe_cover_image_public_bucket_url":"https://cdn.example.com/media/a/ab/x_ab.webp",)"
            R"("maybe_links":null,"default_cover":{"image_index":1,"color_index":2}})");
  EXPECT_EQ(cover(std::nullopt), R"({"maybe_cover_image_public_bucket_path":null,)"
                                 R"("maybe_cover_image_public_bucket_url":null,"maybe_links":null,)"
                                 R"("default_cover":{"image_index":1,"color_index":2}})");
}
