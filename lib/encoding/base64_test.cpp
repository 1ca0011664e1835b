/*
 * Checks both base64 variants with known pairs and with texts that must be refused.
 */
#include "lib/encoding/base64.h"

#include <gtest/gtest.h>

TEST(Base64Url, WritesWithoutPaddingAndReadsWithAndWithout) {
  // The columns are the bytes, their text and the same text with padding, for each possible
  // remainder of the length divided by 3.
  const std::tuple<std::string_view, std::string_view, std::string_view> cases[] = {{"", "", ""},
                                                                                    {"f", "Zg", "Zg=="},
                                                                                    {"fo", "Zm8", "Zm8="},
                                                                                    {"foo", "Zm9v", "Zm9v"},
                                                                                    {"\xfb\xff\xfe", "-__-", "-__-"}};
  for (auto [bytes, text, padded] : cases) {
    EXPECT_EQ(base64url_encode(bytes), text);
    EXPECT_EQ(base64url_decode(text), bytes);
    EXPECT_EQ(base64url_decode(padded), bytes);
  }
  // "h" is 100001, and only its first two bits belong to the byte.
  EXPECT_EQ(base64url_decode("Zh"), "f") << "unused bits may be set";
  for (auto broken : {"Z", "Zg=", "Zg===", "Zm9v=", "+/+/", "Zm 9v", "Z=g=", "===="})
    EXPECT_EQ(base64url_decode(broken), std::nullopt) << broken;
}

TEST(Base64, RequiresTheStandardAlphabetAndPadding) {
  EXPECT_EQ(base64_decode("+//+Zg=="),
            "\xfb\xff\xfe"
            "f");
  // The first text lacks its padding, and the second uses the URL-safe alphabet.
  for (auto broken : {"Zg", "-__-"}) EXPECT_EQ(base64_decode(broken), std::nullopt) << broken;
}
