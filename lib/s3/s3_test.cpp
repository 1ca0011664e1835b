#include "lib/s3/s3.h"

#include <gtest/gtest.h>

#include "lib/files/temporary_file.h"
#include "tests/testing/stand_in.h"

TEST(S3, BuildsAddresses) {
  s3::Bucket bucket{.name = "media", .endpoint = "http://127.0.0.1:9000/"};
  EXPECT_EQ(s3::object_url(bucket, "/media/a b/ü+=.png"), "http://127.0.0.1:9000/media/media/a%20b/%C3%BC%2B%3D.png");
  EXPECT_EQ(s3::object_url(bucket, "public//a/"), "http://127.0.0.1:9000/media/public//a/");
  EXPECT_FALSE(s3::configure(bucket).value().name_in_host);
  EXPECT_FALSE(s3::configure({.endpoint = "storage.example.com"}));
  auto google = s3::configure({.name = "media", .endpoint = "https://storage.googleapis.com"});
  EXPECT_EQ(s3::object_url(*google, "a"), "https://media.storage.googleapis.com/a");
  EXPECT_EQ(s3::amazon_endpoint("eu-west-1"), "https://s3.eu-west-1.amazonaws.com");
  EXPECT_FALSE(s3::amazon_endpoint("evil.example/"));
}

TEST(S3, RepeatsUploadsOnlyWhileTheStoreIsBusy) {
  auto file = TemporaryFile::create("bytes").value();
  const struct {
    std::vector<int> statuses;  // the last one is repeated
    s3::Contents contents;
    size_t attempts;
  } cases[] = {
      {{500, 503, 200}, std::string("bytes"), 3},
      {{503}, file.path(), 5},
      {{403}, std::string("bytes"), 1},
  };
  std::vector<std::jthread> uploads;  // at the same time, because the pauses of the second one take 3 s
  for (const auto& c : cases)
    uploads.emplace_back([&c] {
      StandIn store;
      for (int status : c.statuses) store.answer("PUT", "/media/a", {.status = status});
      auto response = s3::put_object({.name = "media", .endpoint = store.url()}, "a", c.contents, "text/plain");
      EXPECT_TRUE(response && response->status == c.statuses.back());
      auto requests = store.requests();
      ASSERT_EQ(requests.size(), c.attempts);
      for (const auto& request : requests) {
        EXPECT_EQ(request.body, "bytes");
        EXPECT_EQ(request.headers.get("Connection"), "close");
      }
      // A signature is valid for a few minutes only, and a large upload may take longer.
      bool signed_anew = requests.front().headers.get("x-amz-date") != requests.back().headers.get("x-amz-date");
      EXPECT_TRUE(signed_anew || c.attempts < 5);
    });
}
