#include "lib/http_client/download.h"

#include <gmock/gmock.h>

#include "lib/files/filesys/filesys.h"
#include "tests/testing/smtp_stand_in.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"

TEST(Download, ReturnsTheBodyOnlyOnSuccess) {
  StandIn server;
  server.answer("GET", "/moved", {.status = 301, .headers = {{"Location", "/video"}, {"Content-Type", "text/html"}}});
  server.answer("GET", "/video", {.body = "media"});
  server.answer("GET", "/empty", {.status = 204});
  server.answer("GET", "/gone", {.status = 404, .body = "no \"x\"\n\xff"});
  auto bytes = [&](const char* path) {
    return http_download_url_to_bytes(server.url() + path, UrlFrom::OurselvesOrProvider);
  };
  EXPECT_EQ(bytes("/moved").value(), "media");
  EXPECT_EQ(server.requests()[0].headers.get("User-Agent"), "lumora-web/1.0");
  EXPECT_EQ(*bytes("/empty"), "");
  EXPECT_EQ(bytes("/gone").error().display(),
            "Bad response (status=404) fetching " + server.url() + R"(/gone : b"no \"x\"\n\xff")");

  auto file = http_download_url_to_file(server.url() + "/video", UrlFrom::OurselvesOrProvider);
  ASSERT_TRUE(file);
  EXPECT_EQ(*filesys::file_read_bytes(file->path()), "media");
  EXPECT_FALSE(http_download_url_to_file(server.url() + "/video", UrlFrom::OurselvesOrProvider, 1));
  EXPECT_FALSE(http_download_url_to_file(server.url() + "/gone", UrlFrom::OurselvesOrProvider));

  server.answer("GET", "/long", {.status = 500, .body = std::string(100'000, 'x')});
  EXPECT_EQ(bytes("/long").error().body.size(), 2048u);

  size_t before = server.requests().size();
  EXPECT_EQ(http_download_url_to_bytes(server.url() + "/video", UrlFrom::Caller).error().kind,
            DownloadFileToBytesError::Kind::HttpClientError);
  EXPECT_EQ(server.requests().size(), before);
}

TEST(Download, RejectsAnUntrustedCertificate) {
  SmtpStandIn server;  // its protocol doesn't matter, because the connection must end before the first request
  auto url = fmt::format("https://localhost:{}/video", server.port());
  auto bytes = http_download_url_to_bytes(url, UrlFrom::OurselvesOrProvider);
  ASSERT_FALSE(bytes);
  EXPECT_THAT(bytes.error().display(), testing::HasSubstr("self-signed certificate"));
}

TEST(Download, TreatsAWebPageInPlaceOfAFileAsAFailure) {
  SetEnvironment allowed("ALLOW_PRIVATE_DOWNLOADS", "true");
  StandIn server;
  std::string type;
  server.answer("GET", "/film",
                [&](auto&) { return http::Response{.headers = {{"Content-Type", type}}, .body = "b"}; });
  auto download = [&](UrlFrom from) { return http_download_url_to_file(server.url() + "/film", from); };
  for (auto page : {"text/html", "Text/HTML;charset=utf-8"}) {
    type = page;
    auto file = download(UrlFrom::OurselvesOrProvider);
    ASSERT_FALSE(file) << type;
    EXPECT_TRUE(file.error().display().ends_with(R"(b"a web page")"));
    EXPECT_TRUE(download(UrlFrom::Caller)) << type;
  }
  for (auto other : {"", "text/plain; charset=utf-8", "application/json"}) {
    type = other;
    EXPECT_TRUE(download(UrlFrom::OurselvesOrProvider)) << type;
  }
}

TEST(Download, CountsTowardsTheCallersAddressLikeAnUpload) {
  StandIn server;
  server.answer("GET", "/video", {.body = "media"});
  auto fetch = [&] { return http_download_url_to_file(server.url() + "/video", UrlFrom::OurselvesOrProvider); };
  runtime::task_values().caller = {"ann's"};
  runtime::UsageByAddress::Entry uploads(bytes_in_temporary_files());
  uploads.set(1);
  {
    auto file = fetch();
    EXPECT_EQ(uploads.address_total(), 6);
  }
  EXPECT_EQ(uploads.address_total(), 1);
  uploads.set(1ull << 60);
  EXPECT_EQ(fetch().error().kind, DownloadFileToBytesError::Kind::TooLarge);
  runtime::task_values() = {};
  EXPECT_TRUE(fetch());
}
