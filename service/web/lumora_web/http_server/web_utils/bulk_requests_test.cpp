/*
 * Checks that texts with equal hashes don't slow down code that handles lists from clients, by
 * comparing the CPU time with that for ordinary texts of the same length.
 */
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"

#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "schema/database/mysql_queries/in_list.h"

using Texts = std::vector<std::string>;

// Returns all 8192 texts that consist of 13 pieces, each of which is either `piece` or `other`.
static Texts texts_of(std::string_view piece, std::string_view other) {
  Texts texts(8192);
  // Each bit of `n` chooses one piece: 5 is binary 101 and gives piece, other, piece and then ten
  // times other.
  for (size_t n = 0; n < texts.size(); ++n)
    for (size_t bit = 1; bit < texts.size(); bit *= 2) texts[n] += n & bit ? piece : other;
  return texts;
}

// Counts only the CPU time of this thread, so waiting and other processes don't distort the
// comparison.
static double cpu_seconds(const std::function<void()>& work) {
  auto now = [] {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
  };
  auto start = now();
  work();
  return now() - start;
}

TEST(TextsWithTheSameHash, CostNoMoreThanOthers) {
  // Replacing `piece` by `twin` doesn't change the std::hash of a text.
  constexpr std::string_view piece = "hsreltpsqmxavyct", twin = "hs/\x7f\x07Z\x18\x02qm5{\x11_\x0b\x03",
                             other = "hs/\x7f\x07Z\x18\x02qm5{\x11_\x0b\x04";
  const Texts alike = texts_of(piece, twin), usual = texts_of(piece, other);
  // These are 13 twins and 13 pieces. If their hashes differed, the comparison below would prove
  // nothing.
  ASSERT_EQ(std::hash<std::string>()(alike.front()), std::hash<std::string>()(alike.back()));

  const std::pair<std::string_view, std::function<void(const Texts&)>> uses[] = {
      {"each_once", [](const Texts& texts) { EXPECT_EQ(without_duplicates(texts).size(), texts.size()); }},
      {"sort_like",
       [](const Texts& texts) {
         // Reversed, so that sort_like() has to restore the whole order.
         Texts rows(texts.rbegin(), texts.rend());
         mysql_queries::sort_like(texts, rows);
         EXPECT_EQ(rows, texts);
       }},
      {"a map in JSON",
       [](const Texts& texts) {
         std::map<std::string, int> numbers;
         for (const auto& text : texts) numbers[text] = 1;
         EXPECT_EQ((json::read<std::map<std::string, int>>(json::write(numbers))), numbers);
       }},
  };
  // In a hash table, 8192 colliding texts would take about 8192² / 2, or 33 million, comparisons.
  // The factor of 20 leaves room for noise.
  for (const auto& [name, use] : uses)
    EXPECT_LT(cpu_seconds([&] { use(alike); }), 20 * cpu_seconds([&] { use(usual); })) << name;
}
