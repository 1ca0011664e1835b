#include "lib/s3/s3.h"

#include <gtest/gtest.h>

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
