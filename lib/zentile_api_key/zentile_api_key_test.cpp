/*
 * Covers which header values give a key, and how little of a key its log text reveals.
 */
#include "lib/zentile_api_key/zentile_api_key.h"

#include <gtest/gtest.h>

TEST(ZentileApiKey, IsReadWithAndWithoutAScheme) {
  // "keys" is a key and not a scheme, because the whole first word must match. "Basic abc" gives
  // nothing, since a key with a blank needs a known scheme before it.
  const std::pair<std::string_view, std::optional<std::string>> cases[] = {
      {"abc", "abc"},        {" abc ", "abc"},          {"key abc", "abc"},          {"Bearer \t abc ", "abc"},
      {"KEY a b", "a b"},    {"keys", "keys"},          {"", std::nullopt},          {"  ", std::nullopt},
      {"key", std::nullopt}, {"BEARER ", std::nullopt}, {"Basic abc", std::nullopt},
  };
  for (const auto& [value, expected] : cases) {
    auto key = ZentileApiKey::parse_from_authorization_header_value(value);
    EXPECT_EQ(key ? std::optional(key->to_string_be_careful()) : std::nullopt, expected) << value;
  }
}

TEST(ZentileApiKey, LogsShowLittleOfIt) {
  // A quarter of 52 characters is 13: the marker and one character of the random part.
  EXPECT_EQ(ZentileApiKey("zentile_api_" + std::string(40, 'x')).debug(), "ZentileApiKey(zentile_api_x...)");
  // A quarter of three rounds down to zero, so nothing of a short key is shown.
  EXPECT_EQ(ZentileApiKey("abc").redacted(), "...");
}
