/*
 * Checks which entries of an Accept-Language header survive parsing, with an underscore, a
 * wildcard and empty entries among them.
 */
#include "lib/language_tags/language_tag.h"

#include <gtest/gtest.h>

TEST(AcceptLanguage, KeepsTheTagsThatParseInTheirOrder) {
  auto tags = parse_accept_language("fr-CH;q=0.1, en_US, EN-us ;q=0.9,*;q=0.5, zh-Hant-TW,, de-, 12");
  std::string all;
  for (const auto& tag : tags) all += tag.text + "=" + tag.primary_language + " ";
  EXPECT_EQ(all, "fr-CH=fr EN-us=en zh-Hant-TW=zh ");
}
