/*
 * Checks each pair in both directions, and the first text against itself, since only identical
 * texts may be equal.
 */
#include "lib/natural_order/natural_order.h"

#include <gtest/gtest.h>

TEST(NaturalOrder, SortsNamesAsPeopleExpect) {
  // The numbers in the last pair don't fit in 64 bits, so they only sort correctly if runs of
  // digits are compared as text.
  const std::pair<std::string_view, std::string_view> less[] = {
      {"", "a"},           {"", "\u0301"},      {"-x", "a"},       {"model 2", "model 10"},
      {"a7", "a07"},       {"apple", "Banana"}, {"alpha", "Zed"},  {"Émile", "emilie"},
      {"Emile", "Émile"},  {"Chloe", "Chloé"},  {"ANA", "Ana"},    {"Apple", "apple"},
      {"file1", "file01"}, {"a b", "ab"},       {"v1.2", "v1.10"}, {"strasse 1", "Straße 2"},
      {"a12b", "a12c"},    {"a2b9", "a10a1"},   {"a", "a\u0301b"}, {"x99999999999999999999", "x100000000000000000000"},
  };
  for (auto [a, b] : less) {
    EXPECT_TRUE(natural_order(a, b) < 0) << a << " < " << b;
    EXPECT_TRUE(natural_order(b, a) > 0) << a << " < " << b;
    EXPECT_TRUE(natural_order(a, a) == 0) << a;
  }
}
