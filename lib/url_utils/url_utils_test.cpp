#include <gtest/gtest.h>

#include "lib/url_utils/bad_download_url.h"
#include "lib/url_utils/extension.h"

TEST(Url, IsParsedLeniently) {
  auto url = Url::parse("HTTPS://user:x@Files.Example.com:8443/a b/é.PNG?q=[1]#end");
  ASSERT_TRUE(url);
  EXPECT_EQ(url->scheme, "https");
  EXPECT_EQ(url->host, "files.example.com");
  EXPECT_EQ(url->port, "8443");
  EXPECT_EQ(url->path, "/a%20b/%c3%a9.PNG");
  EXPECT_EQ(url->query, "q=[1]");
  EXPECT_EQ(Url::parse("HTTP://example.com")->text, "http://example.com/");
  const std::string_view broken_urls[] = {"",         "example.com/x",        "/x",
                                          "https://", "https://exa mple.com", {"http://a\0b", 10}};
  for (auto broken : broken_urls) EXPECT_FALSE(Url::parse(broken)) << broken;
}

TEST(UrlExtension, IsThatOfThePathsLastPart) {
  const std::pair<std::string_view, std::optional<std::string>> cases[] = {
      {"https://example.com/a/Photo.PNG?file=x.gif#y.mp4", "png"},
      {"https://example.com/a.tar.gz", "gz"},
      {"https://example.com/v1.2/photo", std::nullopt},
      {"https://example.com", std::nullopt},
      {"https://example.com/.png", std::nullopt},
      {"https://example.com/photo.", std::nullopt},
      {"photo.png", std::nullopt},
  };
  for (const auto& [url, extension] : cases) EXPECT_EQ(extract_extension_from_url_str(url), extension) << url;
}

TEST(BadTtsModelDownloadUrl, RejectsUrlsThatLeadToNoModel) {
  for (auto bad :
       {"", "  ", "https://example.com/\"x", "https://example.com/'x", "https://example.com\\x",
        "https://www.YouTube.com/watch?v=1", "https://vm.tiktok.com/x", "file:///model.zip", "ftp://example.com/x",
        "https://example.com/`id`", "https://example.com/$(id)", "https://example.com/a\nb"})
    EXPECT_EQ(is_bad_tts_model_download_url(bad), true) << bad;
  for (auto good : {"https://example.com/youtube.com", "https://drive.example.com/file/d/1?usp=sharing",
                    "HTTP://example.com/a(1)$.zip"})
    EXPECT_EQ(is_bad_tts_model_download_url(good), false) << good;
  EXPECT_FALSE(is_bad_tts_model_download_url("example.com/model.zip")) << "not an absolute URL";
  EXPECT_FALSE(is_bad_tts_model_download_url("https://")) << "no host";
}
