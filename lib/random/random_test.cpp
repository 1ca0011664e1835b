/*
 * Tests random characters, UUIDs, tokens and usernames. Since the results can't be predicted, the
 * tests draw many of them and check their frequency, their form or that none occurs twice.
 */
#include "lib/random/random.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>
#include <thread>

#include "lib/random/usernames.h"
#include "lib/reflect/token.h"

TEST(Random, EveryCharacterOfTheAlphabetIsEquallyLikely) {
  // The first alphabet has 32 characters, which divide 256 evenly. The second has 54, so
  // random_characters must discard bytes from 216 on.
  for (std::string_view alphabet :
       {crockford_lower, std::string_view("abcdefghjkmnpqrstvwxyzABCDEFGHJKMNPQRSTVWXYZ0123456789")}) {
    std::map<char, int> seen;
    const int each = 2000;
    for (char c : random_characters(alphabet, each * alphabet.size())) ++seen[c];
    EXPECT_EQ(seen.size(), alphabet.size());
    for (auto [c, times] : seen) EXPECT_NEAR(times, each, 350) << c;  // nearly eight standard deviations
  }
}

TEST(Random, ThreadsDrawDifferentValues) {
  std::set<std::string> drawn;
  std::mutex mutex;
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i)
    threads.emplace_back([&] {
      for (int k = 0; k < 500; ++k) {
        // Drawn before the lock is taken, so that the threads really draw at the same time.
        auto value = crockford_entropy_lower(26);
        std::lock_guard lock(mutex);
        drawn.insert(value);
      }
    });
  // Destroying the threads joins them, so the set can then be read without the lock.
  threads.clear();
  EXPECT_EQ(drawn.size(), 4000);
}

TEST(Random, WritesUuidsOfVersionFour) {
  auto uuid = generate_random_uuid();
  // The 4 is the version, and the first digit of the fourth group holds the variant bits.
  EXPECT_THAT(uuid, testing::MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"))
      << uuid;
}

TEST(Token, RejectsRandomPartsWithOffensiveWords) {
  for (auto word : {"ass", "xxf4g", "0SEX0", "1488", "zzzzTwAtzzz"}) EXPECT_FALSE(entropy_is_safe(word)) << word;
  // "as" is allowed, although it begins a rejected word.
  for (auto word : {"", "a", "as", "0123456789bcdefghjkmnpqrstvwxyz"}) EXPECT_TRUE(entropy_is_safe(word)) << word;
}

TEST(Token, HasPrefixLengthAndAlphabet) {
  for (int i = 0; i < 2000; ++i) {  // almost one in twenty first draws is rejected
    auto token = draw_token("sex_", 28, TokenAlphabet::Upper);
    // The length given to draw_token excludes the prefix: 4 + 28 = 32.
    ASSERT_EQ(token.size(), 32);
    ASSERT_TRUE(token.starts_with("sex_"));
    auto random = token.substr(4);
    ASSERT_EQ(random.find_first_not_of("0123456789ABCDEFGHJKMNPQRSTVWXYZ"), random.npos) << token;
    ASSERT_TRUE(entropy_is_safe(random)) << token;
  }
}

TEST(Usernames, CannotBeChosenByPeople) {
  std::set<std::string> names;
  for (int i = 0; i < 300; ++i) {
    auto name = generate_random_username();
    EXPECT_THAT(name, testing::MatchesRegex("[A-Za-z]+_?[A-Za-z]+[0-9]+"));
    EXPECT_GT(name.size(), 16) << name;
    names.insert(name);
  }
  EXPECT_EQ(names.size(), 300);
}
