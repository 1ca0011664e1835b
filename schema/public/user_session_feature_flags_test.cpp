/*
 * Tests the flags mostly by reading text and writing it back, so that one comparison covers both
 * parsing and output order.
 */
#include "schema/public/user_session_feature_flags.h"

#include <gtest/gtest.h>

static auto normalized(std::optional<std::string> text) {
  return UserSessionFeatureFlags::from_optional_str(text).maybe_serialize_string();
}

TEST(UserSessionFeatureFlags, IgnoresUnknownFlagsAndWritesTheOthersInOrder) {
  // Spaces around a word are trimmed, the second hh merges into the first, and the empty word,
  // STUDIO and studios match no flag.
  EXPECT_EQ(normalized("hh , studio,STUDIO,, hh,studios"), "studio,hh");
  EXPECT_EQ(normalized(""), std::nullopt);
  EXPECT_EQ(normalized(std::nullopt), std::nullopt);
}

TEST(UserSessionFeatureFlags, KeepsAndRemoves) {
  auto flags = UserSessionFeatureFlags::from_optional_str("studio,hh,use_qt");
  flags.keep_flags({{UserFeatureFlag::Studio, UserFeatureFlag::UseQt, UserFeatureFlag::Referrals}});
  EXPECT_EQ(flags.maybe_serialize_string(), "studio,use_qt");
  flags.remove_flags({{UserFeatureFlag::Studio, UserFeatureFlag::Referrals}});
  EXPECT_EQ(flags.maybe_serialize_string(), "use_qt");
  // The empty braces make an empty flag set, so nothing survives.
  flags.keep_flags({});
  EXPECT_EQ(flags.maybe_serialize_string(), std::nullopt);
}
