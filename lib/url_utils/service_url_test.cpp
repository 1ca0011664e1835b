#include "lib/url_utils/service_url.h"

#include <gtest/gtest.h>

TEST(ServiceUrl, IsReadWithItsEncodedPartsAndDefaultPort) {
  auto url = parse_service_url("mysql://ann%40home:p%2Fw%3A@db.example/lumora?file=/a+b%20c", "mysql", 3306, {"file"});
  ASSERT_TRUE(url) << url.error().message();
  EXPECT_EQ(url->user, "ann@home");
  EXPECT_EQ(url->password, "p/w:");
  EXPECT_EQ(url->host, "db.example");
  EXPECT_EQ(url->port, 3306);
  EXPECT_EQ(url->path, "lumora");
  EXPECT_EQ(url->options["file"], "/a+b c");
  EXPECT_EQ(parse_service_url("redis://[::1]:6380", "redis", 6379)->host, "::1");
}

TEST(ServiceUrl, ReportsErrorsWithoutThePassword) {
  for (auto wrong :
       {"mysql://u:secret@", "mysql://u:secret@host:99999/", "mysql://u:secret@host:33o6/name",
        "mysql://u:secret@host:port", "http://u:secret@host/", "secret", "", "mysql://u:1?secret@host",
        "mysql://u:1#secret@host", "mysql://host?file=a&password=secret", "mysql://host?file=a&file=secret"}) {
    auto url = parse_service_url(wrong, "mysql", 3306, {"file"});
    ASSERT_FALSE(url) << wrong;
    EXPECT_EQ(url.error().message().find("secret"), std::string::npos) << url.error().message();
  }
}

TEST(ServiceUrl, FindsAHostsAddresses) {
  EXPECT_EQ(addresses_of("10.0.0.1"), std::vector<std::string>{"10.0.0.1"});
  EXPECT_FALSE(addresses_of("localhost").empty());
  EXPECT_TRUE(addresses_of("no-such-host.invalid").empty());
}
