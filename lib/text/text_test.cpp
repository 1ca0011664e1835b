#include "lib/text/text.h"

#include <gtest/gtest.h>

#include "lib/optional/booleans.h"
#include "lib/text/ascii.h"
#include "lib/text/slurs.h"

TEST(Text, TrimsUnicodeWhiteSpaceAtTheEndsOnly) {
  EXPECT_EQ(trim("\u3000\t a\u00a0b \r\n\u2028"), "a\u00a0b");
  EXPECT_EQ(trim("\u200ba"), "\u200ba");  // has no width, but is not white space
  EXPECT_EQ(trim(" \xff "), "\xff");      // invalid UTF-8 stays as it is
  EXPECT_EQ(trim_or_empty(" \n"), std::nullopt);
  EXPECT_EQ(trim_or_empty(std::nullopt), std::nullopt);
  EXPECT_EQ(trim_or_empty(" a "), "a");
}

TEST(Text, TruncatesBetweenCharacters) {
  EXPECT_EQ(truncate_str("äöü", 2), "äö");
  EXPECT_EQ(truncate_str("äöü", 3), "äöü");
  EXPECT_EQ(truncate_str("äöü", 0), "");
  EXPECT_EQ(truncate_str("abc", 100), "abc");
  EXPECT_EQ(truncate_bytes("äöü", 4), "äö");
  EXPECT_EQ(truncate_bytes("äöü", 5), "äö");
  EXPECT_EQ(truncate_bytes("äöü", 6), "äöü");
  EXPECT_EQ(truncate_bytes("ä", 1), "");
}

TEST(Text, ReadsNumbersWithAtMostOnePlusSign) {
  EXPECT_EQ(try_str_to_num("+18446744073709551615").value(), UINT64_MAX);
  EXPECT_EQ(try_str_to_num("007").value(), 7);
  for (auto text : {"", "+", "++1", "-1", " 1", "1 ", "1.0", "0x1", "18446744073709551616"})
    EXPECT_FALSE(try_str_to_num(text)) << text;
}

TEST(Text, ConvertsLatinLettersToAscii) {
  EXPECT_EQ(latin_to_ascii(U'Æ'), "AE");
  EXPECT_EQ(latin_to_ascii(U'ǎ'), "a");
  EXPECT_EQ(latin_to_ascii(U'a'), std::nullopt);
  int letters = 0;
  for (char32_t c = 0x80; c < 0x3000; ++c) letters += latin_to_ascii(c).has_value();
  EXPECT_EQ(letters, 107);
}

TEST(Text, FindsSlursAsWholeWords) {
  for (auto text : {"wetback", "You WETBACK you", "a\u3000w\u00e9tback", "we\u0301tback", "\uff57\uff45tback"})
    EXPECT_TRUE(contains_slurs(text)) << text;
  for (auto text :
       {"", "wetbacked", "wet back", "a chinkapin oak", "Désolé pour le retard", "Paki ulit", "des retards"})
    EXPECT_FALSE(contains_slurs(text)) << text;

  std::string accents;  // in the order that takes the longest to sort
  for (auto accent : {"\u0301", "\u0316"})
    for (int i = 0; i < 500'000; ++i) accents += accent;
  EXPECT_TRUE(contains_slurs("we" + accents + "tback"));
}

TEST(OptionalBooleans, StopAtTheFirstTrue) {
  using Answer = std::optional<bool>;
  int asked = 0;
  auto ask = [&](std::vector<Answer> answers) {
    std::vector<std::function<Answer()>> questions;
    for (Answer answer : answers) questions.push_back([&asked, answer] { return ++asked, answer; });
    return lazy_any_option_true(questions);
  };
  EXPECT_EQ(ask({{}, false, true, false}), true);
  EXPECT_EQ(asked, 3);
  EXPECT_EQ(ask({{}, false, {}}), false);
  EXPECT_EQ(ask({{}, {}}), std::nullopt);
  EXPECT_EQ(ask({}), std::nullopt);
}
