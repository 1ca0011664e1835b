/*
 * Checks the exact text of small values, then that huge ones end in "…" with their quotes and
 * brackets closed and stay below 16 KiB, and that the variants in full leave nothing out.
 */
#include <gtest/gtest.h>

#include "lib/reflect/type.h"

namespace {

struct Order {
  std::string prompt;
  std::vector<std::string> names;
  std::map<std::string, int> counts;
  std::optional<double> weight;
};

}  // namespace

TEST(Debug, PrintsShortValuesInFull) {
  EXPECT_EQ(
      debug(Order{"a\"\\\n\x01\x7f\u00e9", {"b", "c"}, {{"d", 1}, {"e", -2}}, 3}),
      R"(Order { prompt: "a\"\\\n\u{1}\u{7f}é", names: ["b", "c"], counts: {"d": 1, "e": -2}, weight: Some(3.0) })");
  EXPECT_EQ(debug(Order{}), R"(Order { prompt: "", names: [], counts: {}, weight: None })");
}

TEST(Debug, CutsLongValuesOff) {
  const std::string controls(1 << 20, '\x01'), umlauts = [] {
    // The single "x" puts each two-byte "ü" at an odd index, so a plain cut after 16,000 bytes
    // would split one.
    std::string text = "x";
    while (text.size() < 1 << 20) text += "\u00fc";
    return text;
  }();
  std::map<std::string, int> counts;
  for (int i = 0; i < 100'000; ++i) counts[std::to_string(i)] = i;
  const std::pair<std::string, std::string_view> cases[] = {
      {quoted_text(controls), "\\u{1}…\""},
      {quoted_text(umlauts), "\u00fc…\""},
      {quoted_text(std::string(1 << 20, '\x80')), "…\""},
      {debug(Order{controls, {"b"}, {}, 3}), "\\u{1}…\", … }"},
      {debug(Order{"a", std::vector<std::string>(100'000, "b"), {}, 3}), "…], … }"},
      {debug(Order{"a", {}, counts, 3}), ", …}, … }"},
  };
  for (const auto& [shown, end] : cases) {
    EXPECT_TRUE(shown.ends_with(end)) << shown.substr(shown.size() - 30);
    EXPECT_LT(shown.size(), 16 << 10);
  }
  EXPECT_EQ(debug_in_full(Order{controls, {}, {}, 3}).size(), debug(Order{}).size() + 5 * controls.size() + 5);
  EXPECT_EQ(quoted_in_full(umlauts), '"' + umlauts + '"');
}
