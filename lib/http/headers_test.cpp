#include "lib/http/headers.h"

#include <gtest/gtest.h>

TEST(HttpHeaders, NamesCompareInAnyCaseAndSetReplacesAll) {
  http::Headers headers{{"A", "1"}, {"b", "2"}, {"a", "3"}};
  EXPECT_EQ(headers.get("a"), "1");
  EXPECT_EQ(headers.all("A").size(), 2);
  headers.set("a", "4");
  EXPECT_EQ(headers.size(), 2);
  EXPECT_EQ(headers.get("A"), "4");
  headers.remove("B");
  EXPECT_FALSE(headers.get("b"));
}

TEST(HttpHeaders, PercentEncodingGoesBothWaysAndBrokenEscapesStay) {
  std::string all;
  for (int c = 0; c < 256; ++c) all += static_cast<char>(c);
  EXPECT_EQ(http::percent_decode(http::percent_encode(all)), all);
  EXPECT_EQ(http::percent_encode("a b/ü"), "a%20b%2F%C3%BC");
  EXPECT_EQ(http::percent_decode("%4a%4A%zz%4+%"), "JJ%zz%4+%");

  using Pairs = std::vector<std::pair<std::string, std::string>>;
  EXPECT_EQ(http::parse_query("a=1+2&&b&c=%26=%3d&=x"), (Pairs{{"a", "1 2"}, {"b", ""}, {"c", "&=="}, {"", "x"}}));
  EXPECT_EQ(http::parse_query("a=%C3%A9%FF"), (Pairs{{"a", "é\uFFFD"}}));
  EXPECT_EQ(http::parse_query(""), Pairs{});
}
