/*
 * Compares whole results, including leftover spaces.
 */
#include "lib/deprecated/tts_common/clean_symbols.h"

#include <gtest/gtest.h>

TEST(CleanSymbols, LeavesOnlyAscii) {
  // The fire and the hand vanish because a variation selector or skin tone follows them. CR LF
  // survives as a cluster of two.
  std::pair<std::string_view, std::string_view> cases[] = {
      {"“Well”—it`s…", "\"Well\"-it's..."},
      {"¿Qué? naïve Straße", "?Que? naive Strabe"},
      {"Great😂 90°", "Great face with tears of joy  90 degrees "},
      {"🔥\uFE0F👌🏽", ""},
      {"e\u0301é\u0301", "e"},
      {"a\u200Db\u200Bc\u2002d", "ab cd"},
      {"日本語Привет", ""},
      {"a\r\n\tb", "a\r\n\tb"},
      {"", ""},
  };
  for (auto [text, cleaned] : cases) EXPECT_EQ(clean_symbols(text), cleaned);
}
